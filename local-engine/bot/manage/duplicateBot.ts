import { ApiError } from '../../base/http/apiError';
import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { findGrantOfBot } from '../../sharing/grants';
import { type Bot, createBot, requireBot } from '../../workspaces/bots/bots';
import { copyRoutine, listRoutines } from '../../workspaces/routines/routines';

/** Tables with a row for each thing that the bot knows or can do, and the columns to copy. */
const copiedTables = [
  ['notes', 'path, text, modifiedAt'],
  ['skills', 'name, text, source, isEnabled, isStaged'],
  ['givenSkills', 'name'],
];

/**
 * Copies a bot with its instructions, notes and skills, but without its conversations,
 * permissions and secrets. The routines of the copy are paused: otherwise every task would run
 * twice.
 */
export function duplicateBot(w: Workspace, id: string): { bot: Bot; isPaused: boolean } {
  const { settings } = requireBot(w, id);
  if (findGrantOfBot(w, id)) {
    const text = 'This bot is only on loan to you, so it cannot be copied.';
    throw new ApiError(409, 'lent_bot', text);
  }
  const name = translate(w, '{name} copy', { name: settings.name });
  const notCopied = {
    defaultBot: undefined,
    chiefOfStaff: undefined,
    hidden: undefined,
    projects: undefined,
  };
  return w.db.transaction(() => {
    const bot = createBot(w, { ...settings, ...notCopied, name });
    for (const [table, columns] of copiedTables) {
      w.db.run(
        `INSERT INTO ${table} (botId, ${columns}) SELECT ?, ${columns} FROM ${table} WHERE botId = ?`,
        bot.id,
        id,
      );
    }
    const routines = listRoutines(w).filter(({ botId }) => botId === id);
    for (const routine of routines) {
      copyRoutine(w, { ...routine, botId: bot.id, isEnabled: false });
    }
    return { bot, isPaused: routines.length > 0 };
  });
}
