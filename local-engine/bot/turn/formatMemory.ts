import { MAIN_NOTE } from '../../../src/engine/memoryPaths';
import { collapseText } from '../../../src/engine/migration/text';
import { createLentMask } from '../../sharing/lentTexts';
import { isLentToGuest } from '../../sharing/loan';
import { listLatestFacts } from '../../workspaces/memory/latestFacts';
import {
  findNote,
  isLog,
  listNotes,
  MAIN_NOTE_LIMIT,
  truncateText,
} from '../../workspaces/memory/memory';
import { listTeamMemory } from '../../workspaces/memory/teamMemory';
import type { Turn } from './turn';
import { getTurnResources, type ResourceOwner } from './turnResources';

/** The heading of the latest facts. Most of them follow once more in their notes. */
export const LATEST_FACTS =
  'What you have noted last, the newest first. It holds where an older note says something else:';
/** The path under which a bot reads the shared memory of all bots. */
export const TEAM_NOTE = 'team';
const MAX_NAMES = 40;

interface NotePart {
  /** The path under which the model can read the rest. */
  path: string;
  maxBytes?: number;
  /** The first line to include, counted from 1. */
  from?: number;
}

/** Returns as much of a note as fits, with a hint on how to read the rest. */
export function formatNotePart(
  text: string,
  { path, maxBytes = MAIN_NOTE_LIMIT.maxBytes, from = 1 }: NotePart,
): string {
  const rest = text
    .trimEnd()
    .split('\n')
    .slice(from - 1)
    .join('\n');
  const part = truncateText(rest, { ...MAIN_NOTE_LIMIT, maxBytes });
  if (part === rest) return part;
  const next = from + part.split('\n').length;
  return `${part}\n[This is not all: "memory_read" gives ${path} from line ${next} on.]`;
}

/** Formats the shared memory of all bots of the workspace. Lent bots cannot read it. */
export const formatTeamMemory = (turn: Turn): string =>
  (isLentToGuest(turn) ? [] : listTeamMemory(turn.w))
    .filter(({ status }) => status === 'accepted')
    .map(({ kind, name, detail }) => `- ${collapseText(name)} (${kind}): ${collapseText(detail)}`)
    .join('\n');

/** In bytes. Shorter notes are included in the prompt, longer ones only by name. */
const SHORT_NOTE = 2000;

/** Returns the short notes in full, and the names of the others. The main note is not included. */
function formatTopicNotes({ w, botId }: Turn, maxBytes: number): string {
  const topics = listNotes(w, botId)
    .filter(({ path }) => path !== MAIN_NOTE && !isLog(path))
    .toSorted((one, other) => other.modifiedAt - one.modifiedAt);
  let bytesLeft = maxBytes;
  const included = topics.filter(({ bytes }) => {
    if (bytes > Math.min(SHORT_NOTE, bytesLeft)) return false;
    bytesLeft -= bytes;
    return true;
  });
  const named = topics.filter((note) => !included.includes(note)).slice(0, MAX_NAMES);
  const texts = included.map(({ path }) => `${path}:\n${findNote(w, botId, path)?.text.trim()}`);
  return [
    ...texts,
    named.length > 0 &&
      `Read these notes of yours when they can help: ${named.map(({ path }) => path).join(', ')}.`,
  ]
    .filter(Boolean)
    .join('\n\n');
}

/** Returns the notes that the lender shares with a lent bot. */
function formatLentNotes({ w, botId }: ResourceOwner, maxBytes: number): string {
  const notes = listNotes(w, botId).filter(({ path }) => !isLog(path));
  const main = notes.filter(({ path }) => path === MAIN_NOTE);
  const others = notes.filter((note) => !main.includes(note));
  const texts = [...main, ...others].map(({ path }) => findNote(w, botId, path)?.text.trim());
  const shown = createLentMask(w, 'bot')(texts.filter(Boolean));
  return truncateText(shown.join('\n\n'), { ...MAIN_NOTE_LIMIT, maxBytes });
}

/**
 * Formats everything that the bot knows for the prompt: its own notes, those of its lender and
 * the shared memory.
 */
export function formatMemory(turn: Turn, contextWindow: number): string {
  const { w, botId } = turn;
  // At most a fifth of the context window, with about three bytes per token.
  const maxBytes = Math.min(MAIN_NOTE_LIMIT.maxBytes, (contextWindow / 5) * 3);
  const latest = listLatestFacts(w, botId);
  const main = findNote(w, botId, MAIN_NOTE)?.text.trim();
  const hasLog = listNotes(w, botId).some(({ path }) => isLog(path));
  const team = formatTeamMemory(turn);
  const [, lender] = getTurnResources(turn).knowledge;
  const lent = lender && formatLentNotes(lender, maxBytes);
  return [
    latest.length > 0 && [LATEST_FACTS, ...latest].join('\n'),
    lent && `What you knew before you came to this user:\n${lent}`,
    main &&
      `What you have noted about the user:\n${formatNotePart(main, { path: MAIN_NOTE, maxBytes })}`,
    formatTopicNotes(turn, Math.max(maxBytes - Buffer.byteLength(main ?? ''), SHORT_NOTE)),
    // The text contains no date, because it would change every day and invalidate the provider's
    // cache.
    hasLog && 'What was done on a given day is in the note memory/log/YYYY-MM-DD.md.',
    team &&
      `What all bots of this workspace know:\n${formatNotePart(team, { path: TEAM_NOTE, maxBytes: maxBytes / 3 })}`,
  ]
    .filter(Boolean)
    .join('\n\n');
}
