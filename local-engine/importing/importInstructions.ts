/*
 * Decides whether the instructions of an imported agent replace those of its bot. It keeps no
 * state of its own: hashes noted for the bot tell which texts it has received, which ones an
 * import has set, and whether it has ever had some.
 */
import { countPart, noteShortened } from '../../src/engine/migration/importContents';
import type { MigrationAgent } from '../../src/engine/migration/migrationDocument';
import { cutText } from '../../src/engine/migration/text';
import { hashText } from '../base/database/importedTexts';
import type { Workspace } from '../context';
import { changeBot, requireBot } from '../workspaces/bots/bots';
import { hasReceived, notePart, type PartReceiver } from './importedParts';

const MAX_INSTRUCTIONS_LENGTH = 24_000;

/**
 * findKnownBots hashes this same result, so a change to trimming or cutting would stop earlier
 * notes from matching.
 */
export const readInstructions = ({ soul = '' }: Pick<MigrationAgent, 'soul'>): string =>
  cutText(soul.trim(), MAX_INSTRUCTIONS_LENGTH);

/**
 * Sets new instructions in the place of those from an earlier export. Those that the user has
 * written stay, and cleared ones stay cleared.
 */
export function importInstructions(
  w: Workspace,
  { botId, contents }: PartReceiver,
  agent: MigrationAgent,
): void {
  const wanted = readInstructions(agent);
  if (!wanted) return;
  const shortened = { kind: 'instructions', name: agent.name } as const;
  // Gets the uncut text, because `wanted` is already within the limit.
  noteShortened(contents, shortened, agent.soul?.trim() ?? '', MAX_INSTRUCTIONS_LENGTH);
  const received = hashText('instructions', wanted);
  const hasHadSome = hashText('instructions', '');
  const { instructions: current = '' } = requireBot(w, botId).settings;
  const isOwn = current
    ? !hasReceived(w, botId, hashText('set instructions', current))
    : hasReceived(w, botId, hasHadSome);
  // After A was replaced by B, an older export with A counts as known, and B stays.
  const isKnown = current === wanted || hasReceived(w, botId, received);
  countPart(contents.instructions, isKnown ? 'known' : isOwn ? 'kept' : 'stored');
  // Returns without a note, so the refused text does not count as received next time.
  if (isOwn && !isKnown) return;
  if (!isKnown) {
    changeBot(w, botId, { instructions: wanted });
    notePart(w, botId, hashText('set instructions', wanted));
  }
  for (const hash of [received, hasHadSome]) notePart(w, botId, hash);
}
