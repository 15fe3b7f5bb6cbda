/**
 * What a step does. `read`: it only looks at pages, which includes following a plain link. `tell`: it opens
 * an address with a text of the bot. `login`: it sends a saved login, which was lent for this.
 * `repeat`: the page asks once more about an agreed press. `serious`: the page calls it buying,
 * sending, deleting or the like.
 */
export type Deed =
  'read' | 'login' | 'repeat' | 'tell' | 'press' | 'search' | 'write' | 'file' | 'serious';

type Rule = 'free' | 'limited' | 'ask';

/** When a bot must ask its user: on sites where nobody knows the user, and where they are known. */
const rules: Record<Deed, [unknown: Rule, known: Rule]> = {
  read: ['free', 'free'],
  login: ['free', 'free'],
  repeat: ['free', 'free'],
  tell: ['limited', 'limited'],
  press: ['limited', 'ask'],
  search: ['limited', 'ask'],
  write: ['ask', 'ask'],
  file: ['ask', 'ask'],
  serious: ['ask', 'ask'],
};

/**
 * In characters: what a bot may tell unknown sites at once, and after each message of its user. All
 * runs of a routine share as much for half a day.
 */
const limits = { atOnce: 60, forEachMessage: 300 };

export interface Facts {
  deed: Deed;
  isKnown: boolean;
  /** How much the site learns from the step, in characters. */
  length: number;
  /** How much sites have learned before, as `getToldLength()` counts it. */
  told: number;
}

/** Returns why a step needs a yes, or null if it needs none. */
export function findReason({
  deed,
  isKnown,
  length,
  told,
}: Facts): 'rule' | 'length' | 'limit' | null {
  const rule = rules[deed][isKnown ? 1 : 0];
  if (rule === 'ask') return 'rule';
  if (rule === 'free') return null;
  if (length > limits.atOnce) return 'length';
  return told + length > limits.forEachMessage ? 'limit' : null;
}
