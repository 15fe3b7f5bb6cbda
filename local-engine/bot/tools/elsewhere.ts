import { type Bot, listBots } from '../../homes/bots/bots';
import { findLoan } from '../../sharing/loan';
import type { Turn } from '../turn/turn';

type Place = Pick<Turn, 'w' | 'botId'>;

/** The bots beside this one. */
export const othersOf = ({ w, botId }: Place): Bot[] =>
  listBots(w).filter(({ id, settings }) => id !== botId && !settings.hidden);

/** What is meant belongs to another bot, and only that one can change it. */
export class Elsewhere extends Error {
  constructor(
    readonly what: string,
    readonly owner: string,
  ) {
    super(
      `"${what}" belongs to the bot "${owner}", and only that one can change it. Tell the user to ask it.`,
    );
  }
}

/** Whose it is, if `seek` finds what is meant with another bot. A lent bot knows nothing of the others. */
export function findElsewhere(
  { w, botId }: Place,
  seek: (other: Place) => { name: string }[],
): Elsewhere | null {
  if (findLoan(w, botId)) return null;
  for (const { id, settings } of othersOf({ w, botId })) {
    const [found] = seek({ w, botId: id });
    if (found) return new Elsewhere(found.name, settings.name);
  }
  return null;
}
