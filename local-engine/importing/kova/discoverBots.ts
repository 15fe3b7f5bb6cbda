/*
 * Lists the bots of a Kova folder for the user to choose from, and only reads. Each bot is looked
 * up by a key made from the folder and its id, which leads to the bot here and then to the state
 * of its move.
 */
import { asRecords, getText } from '../../base/http/input';
import type { Workspace } from '../../context';
import { findImportedBot } from '../importedAgents';
import { describeMovedBot, findMovedBot } from './movedBots';
import { listSourceBots, type SourceBot, schedulesOf, sourceAgentKey } from './sourceBots';
import { openSource, type SourceFolder } from './sourceFolder';

function describeBot(w: Workspace, source: SourceFolder, bot: SourceBot) {
  const { id, fields } = bot;
  const here = findImportedBot(w, sourceAgentKey(source, id));
  // A bot can be known here without a record of a move, and then it has no cutover state.
  const moved = here ? findMovedBot(w, here) : null;
  // With "Sell." saved and "Sell kindly." in use the soul has drifted; without a saved one it
  // never has.
  const saved = getText(fields, 'saved_soul');
  return {
    id,
    name: getText(fields, 'name'),
    title: getText(fields, 'title'),
    section: getText(fields, 'section'),
    threads_count: bot.chats.length,
    routines_count: schedulesOf(bot).length,
    skills_count: asRecords(fields.skills).length,
    soul_drift: saved !== '' && saved !== getText(fields, 'soul'),
    already_imported_bot_id: here,
    shadow_cutover: moved ? describeMovedBot(w, moved) : undefined,
  };
}

/**
 * Returns the bots in the data folder of Kova, Tolva's predecessor, with the state of those that
 * have already moved.
 */
export async function discoverBots(w: Workspace, folder: string) {
  const source = await openSource(w, folder);
  const bots = await listSourceBots(source);
  const { departments } = source.manifest;
  return {
    source_dir_hash: source.id,
    departments: (Array.isArray(departments) ? departments : []).map((name) => ({ name })),
    bots: bots.map((bot) => describeBot(w, source, bot)),
    rooms: asRecords(source.manifest.rooms),
  };
}
