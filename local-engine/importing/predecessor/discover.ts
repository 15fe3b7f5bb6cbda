/*
 * Describes a source folder to the page, with its departments, rooms and bots. discoverBots opens
 * the folder and reads the bots; describeBot looks up each one by its key in the source, to tell
 * which bot here came from it and how far its move has got.
 */
import { recordsIn, textIn } from '../../base/http/input';
import type { Workspace } from '../../context';
import { findImported } from '../importedAgents';
import { describeMoved, findMoved } from './movedBots';
import { keyInSource, listSourceBots, type SourceBot, schedulesOf } from './sourceBots';
import { openSource, type SourceFolder } from './sourceFolder';

function describeBot(w: Workspace, source: SourceFolder, bot: SourceBot) {
  const { id, fields } = bot;
  const here = findImported(w, keyInSource(source, id));
  // A bot can be known here without a stored move; then shadow_cutover stays undefined.
  const moved = here ? findMoved(w, here) : null;
  // An empty saved_soul counts as no drift, even if soul has text.
  const saved = textIn(fields, 'saved_soul');
  return {
    id,
    name: textIn(fields, 'name'),
    title: textIn(fields, 'title'),
    section: textIn(fields, 'section'),
    threads_count: bot.chats.length,
    routines_count: schedulesOf(bot).length,
    skills_count: recordsIn(fields.skills).length,
    soul_drift: saved !== '' && saved !== textIn(fields, 'soul'),
    already_imported_bot_id: here,
    shadow_cutover: moved ? describeMoved(w, moved) : undefined,
  };
}

/** What could move, and what has moved already. */
export async function discoverBots(w: Workspace, folder: string) {
  const source = await openSource(w, folder);
  const bots = await listSourceBots(source);
  const { departments } = source.head;
  return {
    source_dir_hash: source.id,
    departments: (Array.isArray(departments) ? departments : []).map((name) => ({ name })),
    bots: bots.map((bot) => describeBot(w, source, bot)),
    rooms: recordsIn(source.head.rooms),
  };
}
