import { isReplaced } from '../wordOrder';
import { describePress } from './describePress';

interface PressKind {
  /** Whether it is Enter in a field, and not a click. */
  isTyped: boolean;
  /** Whether what stands around it counts too. */
  isStrict: boolean;
}

interface Reading {
  /** What is pressed. */
  facts: string;
  /** What stands around it. */
  words: string[];
}

/** What the next press of the engine is meant for. */
let expected: (PressKind & Reading) | null = null;
let stoppedAt = '';

const events = ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click', 'keydown'];

function read(element: Element, { isTyped, isStrict }: PressKind, isReached: boolean): Reading {
  const press = describePress(element, { isTyped, isReached });
  const { labels, receivers, form, state, headings, place } = press ?? {};
  const text = isStrict ? [headings, place?.text, place?.pictures].join(' ') : '';
  return {
    facts: JSON.stringify([labels, receivers, ...(isStrict ? [form, state] : [])]),
    // Clocks go on meanwhile.
    words: text.match(/\p{L}+/gu) ?? [],
  };
}

/** Whether a press has reached something else. What only comes or only goes under the mouse is none. */
function isOther({ type, target }: { type: string; target: Element }): boolean {
  if (!expected) return false;
  const now = read(target, expected, true);
  // At the click, the page may already have answered to the mouse button.
  if (type !== 'click' && now.facts !== expected.facts) return true;
  return isReplaced(expected.words, now.words);
}

function check(event: Event): void {
  const { type } = event;
  if (!expected || !event.isTrusted) return;
  // A page may sort its list because the press has taken the focus out of a field.
  const isNext = /^(?:pointerdown|click|keydown)$/.test(type) && stoppedAt === '';
  if (isNext && isOther({ type, target: event.composedPath()[0] as Element })) stoppedAt = type;
  if (stoppedAt) {
    event.preventDefault();
    event.stopImmediatePropagation();
  }
  if (/^(?:click|keydown)$/.test(type)) expected = null;
}

/** From now on, the page only gets a press that does what one of this element would do now. */
export function beginPress(element: Element, kind: PressKind): void {
  stoppedAt = '';
  expected = { ...kind, ...read(element, kind, false) };
}

/** Returns the event with which a press was stopped, else an empty text. */
export function endPress(): string {
  expected = null;
  return stoppedAt;
}

/** Call it before anything else listens. */
export const guardPresses = (): void => {
  for (const event of events) addEventListener(event, check, true);
};
