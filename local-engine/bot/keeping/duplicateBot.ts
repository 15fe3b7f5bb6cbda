import { Refusal } from '../../base/http/refusal';
import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import { type Bot, createBot, findBot } from '../../homes/bots/bots';
import { createRoutine, listRoutines } from '../../homes/routines/routines';
import { findGrantOf } from '../../sharing/grants';

/** What a bot knows and can do; each is a row of its own. */
const belongings = [
  ['notes', 'path, text, modifiedAt'],
  ['skills', 'name, text, source, isEnabled, isStaged'],
  ['givenSkills', 'name'],
];

/**
 * Makes a second bot like the first: what it is told, knows and can do, but none of its
 * conversations, and nothing that the user has allowed or entrusted to the first one alone. Its
 * routines stand still, or everything would happen twice.
 */
export function duplicateBot(w: Workspace, id: string): { bot: Bot; isPaused: boolean } {
  const { settings } = findBot(w, id);
  if (findGrantOf(w, id)) {
    const text = 'Somebody else lends you this bot, so it cannot be copied.';
    throw new Refusal(409, 'lent_bot', text);
  }
  const name = phrase(w, '{name} copy', { name: settings.name });
  const ofTheFirstAlone = {
    defaultBot: undefined,
    chiefOfStaff: undefined,
    hidden: undefined,
    projects: undefined,
  };
  return w.db.transaction(() => {
    const bot = createBot(w, { ...settings, ...ofTheFirstAlone, name });
    for (const [table, columns] of belongings) {
      w.db.run(
        `INSERT INTO ${table} (botId, ${columns}) SELECT ?, ${columns} FROM ${table} WHERE botId = ?`,
        bot.id,
        id,
      );
    }
    const routines = listRoutines(w).filter(({ botId }) => botId === id);
    for (const routine of routines) {
      createRoutine(w, { ...routine, botId: bot.id, isEnabled: false });
    }
    return { bot, isPaused: routines.length > 0 };
  });
}
