import type { Workspace } from '../../context';
import { localeOf, phrase, type TextValues } from './language';
import { timeZoneOf } from './timeZone';

/** Words of the engine as what they are made of, so that every reader has them in their own language. */
export interface Wording {
  text: string;
  /** A list holds moments. */
  values?: Record<string, string | number | number[] | Wording>;
}

/** What a person, a bot or a page has written is the same for all. */
export type Line = string | Wording;

export interface CardWords {
  head: Line;
  lines: Line[];
}

/** A moment as the user's clock shows it. */
export function sayMoment(w: Workspace, at: number): string {
  const day = { weekday: 'short', day: 'numeric', month: 'short' } as const;
  const time = { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' } as const;
  return new Date(at).toLocaleString(localeOf(w), { ...day, ...time, timeZone: timeZoneOf(w) });
}

export function sayLine(w: Workspace, line: Line): string {
  if (typeof line === 'string') return line;
  const values: TextValues = {};
  for (const [place, value] of Object.entries(line.values ?? {})) {
    if (Array.isArray(value)) values[place] = value.map((at) => sayMoment(w, at)).join(' · ');
    else values[place] = typeof value === 'object' ? sayLine(w, value) : value;
  }
  return phrase(w, line.text, values);
}

export const sayCard = (w: Workspace, { head, lines }: CardWords) => ({
  title: sayLine(w, head),
  subtitle: lines.map((line) => sayLine(w, line)).join('\n'),
});

/** What a card says to whoever it is made for, with what others read it from. */
export function cardWords(w: Workspace, head: Line, ...lines: Line[]) {
  const words: CardWords = { head, lines };
  return { ...sayCard(w, words), words };
}
