import { translate } from '../../base/texts/language';
import { NoSingleMatch } from '../tools/findByName';
import { OwnedByOtherBot } from '../tools/otherBots';
import type { Answer, Turn } from '../turn/turn';

const otherBotText =
  '**{name}** belongs to **{owner}**. Please ask {owner}: I can only change my own things.';

/**
 * Explains why a name in a message could not be resolved: it matches nothing, several things, or
 * something that belongs to another bot.
 */
export function describeNameError({ w }: Pick<Turn, 'w'>, error: unknown): Answer {
  if (error instanceof OwnedByOtherBot) {
    const { what: name, owner } = error;
    return { text: translate(w, otherBotText, { name, owner }) };
  }
  if (!(error instanceof NoSingleMatch)) throw error;
  const names = error.names.map((name) => `**${name}**`).join(', ');
  return names
    ? { text: translate(w, "I can't tell which one you mean. I have these: {names}.", { names }) }
    : { text: translate(w, "I don't have anything like that yet.") };
}
