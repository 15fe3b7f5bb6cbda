/*
 * Builds one plain object from the bots and routines of a workspace, reading skills and notes from
 * the database bot by bot. Ids serve as keys that link the two lists, and the texts of the bots'
 * roles come in the language of the workspace. Nothing is written.
 */
import { languageOf } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { isLog } from '../memory/memory';
import { listRoutines } from '../routines/routines';
import { translateBot } from '../seed/translateSeedTexts';
import { listBots } from './bots';

/**
 * Exports instructions, memory, skills and routines of all bots, but no conversations and no
 * secrets.
 */
export function exportTeam(w: Workspace, name: string) {
  const bots = listBots(w).map(({ id, settings }) => ({
    key: id,
    name: settings.name,
    ...translateBot(languageOf(w), settings),
    soul: settings.instructions,
    appearance: { color: settings.color },
    skills: w.db.all<{ name: string; instructions: string }>(
      'SELECT name, text AS instructions FROM skills WHERE botId = ? ORDER BY name',
      id,
    ),
    seed: {
      memory: Object.fromEntries(
        w.db
          .all<{ path: string; text: string }>('SELECT path, text FROM notes WHERE botId = ?', id)
          // Daily logs are left out, because they quote conversations.
          .filter(({ path }) => !isLog(path))
          .map(({ path, text }) => [path, text]),
      ),
    },
  }));
  // `agent` is the same id as the `key` of a bot above, so both must change together. Routines are
  // exported as not enabled, whatever their state here.
  const routines = listRoutines(w).map(({ id, botId, name, prompt, schedule }) => ({
    key: id,
    agent: botId,
    name,
    prompt,
    schedule,
    enabledAfterInstall: false,
  }));
  // The time comes from the workspace clock, so a test that sets the clock gets a predictable
  // export.
  const exportedAt = new Date(w.clock.now()).toISOString();
  return { format: 'openkova.backup', version: 1, name, exportedAt, bots, routines };
}
