import { findLoan } from '../../sharing/loan';
import { type Bot, listBots } from '../../workspaces/bots/bots';
import type { Turn } from '../turn/turn';

type BotScope = Pick<Turn, 'w' | 'botId'>;

/** Lists the other visible bots of the workspace. */
export const listOtherBots = ({ w, botId }: BotScope): Bot[] =>
  listBots(w).filter(({ id, settings }) => id !== botId && !settings.hidden);

/** Thrown if a name refers to something of another bot, which only that bot can change. */
export class OwnedByOtherBot extends Error {
  constructor(
    readonly what: string,
    readonly owner: string,
  ) {
    super(
      `"${what}" belongs to the bot "${owner}", and only that one can change it. Tell the user to ask it.`,
    );
  }
}

/**
 * Runs `search` for each other bot and returns an error that names the owner of the first match.
 * A lent bot must not learn about the other bots, so it gets null.
 */
export function findOwnedByOtherBot(
  { w, botId }: BotScope,
  search: (other: BotScope) => { name: string }[],
): OwnedByOtherBot | null {
  if (findLoan(w, botId)) return null;
  for (const { id, settings } of listOtherBots({ w, botId })) {
    const [found] = search({ w, botId: id });
    if (found) return new OwnedByOtherBot(found.name, settings.name);
  }
  return null;
}
