import { countPart, noteShortened } from '../../src/engine/migration/importContents';
import type { MigrationAgent } from '../../src/engine/migration/migrationDocument';
import { cutText } from '../../src/engine/migration/text';
import { hashOf } from '../base/ids';
import type { Workspace } from '../context';
import { changeBot, requireBot } from '../workspaces/bots/bots';
import { addPartNote, markReplaced, type PartReceiver, readPartNotes } from './importedParts';

const MAX_INSTRUCTIONS_LENGTH = 24_000;

export const readInstructions = ({ soul = '' }: Pick<MigrationAgent, 'soul'>): string =>
  cutText(soul.trim(), MAX_INSTRUCTIONS_LENGTH);

/**
 * Sets the instructions, unless the user has changed them or the bot had others before. `channel`
 * says how the export was made: a bot can come from an archive and from a self-description.
 */
export function* importInstructions(
  w: Workspace,
  { botId, contents }: PartReceiver,
  agent: MigrationAgent,
  channel: string,
): Generator<undefined> {
  const wanted = readInstructions(agent);
  if (!wanted) return;
  const shortened = { kind: 'instructions', name: agent.name } as const;
  noteShortened(contents, shortened, agent.soul?.trim() ?? '', MAX_INSTRUCTIONS_LENGTH);
  const notes = (yield* readPartNotes(w, botId, 'instructions')).filter(
    ({ name }) => name === channel,
  );
  const current = requireBot(w, botId).settings.instructions ?? '';
  const last = notes.find(({ content }) => content !== '');
  const isUntouched = last ? last.content === hashOf(current) : !current;
  const version = hashOf(wanted);
  const isKnown = notes.some((note) => note.version === version);
  const isNew = !isKnown && isUntouched;
  if (isNew) changeBot(w, botId, { instructions: wanted });
  if (isNew || (!isKnown && current === wanted)) {
    if (last) markReplaced(w, last);
    addPartNote(w, botId, 'instructions', { name: channel, version, item: '', content: version });
  }
  const isHere = current === wanted || isUntouched;
  countPart(contents.instructions, isNew ? 'stored' : isHere ? 'known' : 'kept');
  yield;
}
