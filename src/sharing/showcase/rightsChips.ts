/*
 * Turns the rights lines of a listing into a few short chips. Each line gets a tone from its
 * wording and the listing's disclosure, is split if it is long, and passes that tone to its parts.
 * A part whose own wording is clear overrides the inherited tone.
 */
import type { Listing } from './listing';

export interface RightsChip {
  text: string;
  tone: 'default' | 'warn' | 'ok';
  icon: 'eye' | 'lock' | 'laptop' | 'chat' | null;
}

const MAX_CHIPS = 4;
const MAX_LINE_LENGTH = 38;

/**
 * "Author cannot see" does not match, because whitespace must follow "can". That lets the text
 * reach `isPrivate`.
 */
const authorSees = /author\s+(?:may|can)\s+see|автор\s+(?:может\s+)?вид/i;
const isPrivate =
  /cannot\s+see|не\s+видит|runs\s+on\s+your\s+side|на\s+вашей\s+стороне|private\s+chat|приватн/i;
const thisMac = /this\s+mac|этот\s+mac|access\s+off|доступ\s+выключ/i;
const chatOnly =
  /chat\s+only|только\s+чат|with\s+the\s+bot|с\s+ботом|live\s+expert|живой\s+эксперт|knowledge\s+base|база\s+знаний/i;

/**
 * Wording alone is not enough here: with a disclosure that is not listed, such as an empty one,
 * the tone is `default`.
 */
function getLineTone(line: string, disclosure: string): RightsChip['tone'] {
  const isOpen = disclosure === 'unknown_fallback' || disclosure === 'live_expert';
  if (isOpen && authorSees.test(line)) return 'warn';
  const isClosed = disclosure === 'local_private' || disclosure === 'tolva_cloud_private';
  return isClosed && isPrivate.test(line) ? 'ok' : 'default';
}

function splitLine(line: string): string[] {
  const text = line.trim();
  const parts =
    text.length > MAX_LINE_LENGTH ? text.split(' · ').map((part) => part.trim()) : [text];
  return parts.filter(Boolean);
}

const toneIcons = { default: null, warn: 'eye', ok: 'lock' } as const;

/**
 * The order of the tests decides: a text that matches both `authorSees` and `isPrivate` becomes a
 * warning.
 */
function createChip(text: string, tone: RightsChip['tone']): RightsChip {
  if (authorSees.test(text)) return { text, tone: 'warn', icon: 'eye' };
  if (isPrivate.test(text)) return { text, tone: 'ok', icon: 'lock' };
  if (thisMac.test(text)) return { text, tone, icon: 'laptop' };
  if (chatOnly.test(text)) return { text, tone, icon: 'chat' };
  return { text, tone, icon: toneIcons[tone] };
}

/** Returns what a bot and its author can access. Warnings and assurances come first. */
export function listingRightsChips({
  rights,
  disclosure,
}: Pick<Listing, 'rights' | 'disclosure'>): RightsChip[] {
  const chips = new Map<string, RightsChip>();
  for (const line of rights) {
    const tone = getLineTone(line, disclosure);
    for (const part of splitLine(line)) {
      const text = part.charAt(0).toUpperCase() + part.slice(1);
      const key = text.toLowerCase();
      // The first spelling wins, together with the tone of its line.
      if (!chips.has(key)) chips.set(key, createChip(text, tone));
    }
  }
  const all = [...chips.values()];
  const isPlain = ({ tone }: RightsChip) => tone === 'default';
  // Sorting comes before the cut, so plain chips are dropped first. Within both groups the order
  // of the listing stays.
  return [...all.filter((chip) => !isPlain(chip)), ...all.filter(isPlain)].slice(0, MAX_CHIPS);
}
