import { MAIN_NOTE } from '../../../src/engine/memoryPaths';
import { listLatestFacts } from '../../homes/memory/latestFacts';
import { BUDGET, cutToBudget, findNote, isLog, listNotes } from '../../homes/memory/memory';
import { listTeamMemory } from '../../homes/memory/teamMemory';
import { hideVaultValues } from '../../homes/safe/secrets';
import { isAtGuest } from '../../sharing/loan';
import { type Giver, meansOf } from './means';
import type { Turn } from './turn';

/** Under this name a bot reads what all bots know. */
export const TEAM = 'team';
const MAX_NAMES = 40;

interface Part {
  /** Under which name the rest can be read. */
  path: string;
  maxBytes?: number;
  /** The line with which it begins. */
  from?: number;
}

/** As much of a note as fits, with the way to its rest. */
export function tellPart(
  text: string,
  { path, maxBytes = BUDGET.maxBytes, from = 1 }: Part,
): string {
  const rest = text
    .trimEnd()
    .split('\n')
    .slice(from - 1)
    .join('\n');
  const part = cutToBudget(rest, { ...BUDGET, maxBytes });
  if (part === rest) return part;
  const next = from + part.split('\n').length;
  return `${part}\n[This is not all: "memory_read" gives ${path} from line ${next} on.]`;
}

/** What all bots of a home know; a lent one is none of them. */
export const describeTeam = (turn: Turn): string =>
  (isAtGuest(turn) ? [] : listTeamMemory(turn.w))
    .filter(({ status }) => status === 'accepted')
    .map(({ kind, name, detail }) => `- ${name} (${kind}): ${detail.replace(/\s+/g, ' ')}`)
    .join('\n');

/** A note that is no longer than this is told, a longer one only named. */
const SHORT_NOTE = 2000;

/** The short notes beside the main one, and the names of the others. */
function tellTopics({ w, botId }: Turn, maxBytes: number): string {
  const topics = listNotes(w, botId)
    .filter(({ path }) => path !== MAIN_NOTE && !isLog(path))
    .toSorted((one, other) => other.modifiedAt - one.modifiedAt);
  let left = maxBytes;
  const told = topics.filter(({ bytes }) => {
    if (bytes > Math.min(SHORT_NOTE, left)) return false;
    left -= bytes;
    return true;
  });
  const named = topics.filter((note) => !told.includes(note)).slice(0, MAX_NAMES);
  const texts = told.map(({ path }) => `${path}:\n${findNote(w, botId, path)?.text.trim()}`);
  return [
    ...texts,
    named.length > 0 &&
      `Read these notes of yours when they can help: ${named.map(({ path }) => path).join(', ')}.`,
  ]
    .filter(Boolean)
    .join('\n\n');
}

/** What somebody else's notes say who lends the bot together with what it knows. */
function tellLentNotes({ w, botId }: Giver, maxBytes: number): string {
  const notes = listNotes(w, botId).filter(({ path }) => !isLog(path));
  const main = notes.filter(({ path }) => path === MAIN_NOTE);
  const others = notes.filter((note) => !main.includes(note));
  const texts = [...main, ...others].map(({ path }) => findNote(w, botId, path)?.text.trim());
  return cutToBudget(texts.filter(Boolean).join('\n\n'), { ...BUDGET, maxBytes });
}

/** What the bot has noted, what it can look up, and what all bots know. */
export function tellOfMemory(turn: Turn, contextWindow: number): string {
  const { w, botId } = turn;
  // A fifth of a small window; a token has about three bytes.
  const maxBytes = Math.min(BUDGET.maxBytes, (contextWindow / 5) * 3);
  const latest = listLatestFacts(w, botId);
  const main = findNote(w, botId, MAIN_NOTE)?.text.trim();
  const hasLog = listNotes(w, botId).some(({ path }) => isLog(path));
  const team = describeTeam(turn);
  const [, lender] = meansOf(turn).knowledge;
  const lent = lender && hideVaultValues(lender.w, tellLentNotes(lender, maxBytes));
  return [
    latest.length > 0 &&
      `What you have noted last, the newest first. It holds where an older note says something else:\n${latest.join('\n')}`,
    lent && `What you knew before you came to this user:\n${lent}`,
    main && `What you have noted about the user:\n${tellPart(main, { path: MAIN_NOTE, maxBytes })}`,
    tellTopics(turn, Math.max(maxBytes - Buffer.byteLength(main ?? ''), SHORT_NOTE)),
    // Names no day, or the request would begin in another way after each midnight.
    hasLog && 'What was done on a day stands in the note memory/log/YYYY-MM-DD.md.',
    team &&
      `What all bots of this workspace know:\n${tellPart(team, { path: TEAM, maxBytes: maxBytes / 3 })}`,
  ]
    .filter(Boolean)
    .join('\n\n');
}
