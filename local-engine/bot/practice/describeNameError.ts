import { translate } from '../../base/texts/language';
import { NoSingleMatch } from '../tools/findByName';
import { OwnedByOtherBot } from '../tools/otherBots';
import { formatAnswer, listInBold } from '../turn/formatAnswer';
import type { Answer, Turn } from '../turn/turn';

const otherBotText =
  '**{name}** belongs to **{owner}**. Please ask {owner}: I can only change my own things.';

/**
 * Explains why a name in a message could not be resolved: it matches nothing, several things, or
 * something that belongs to another bot.
 */
export function describeNameError(turn: Turn, error: unknown): Answer {
  if (error instanceof OwnedByOtherBot) {
    const { what: name, owner } = error;
    return { text: formatAnswer(turn, otherBotText, { name, owner }) };
  }
  if (!(error instanceof NoSingleMatch)) throw error;
  if (error.names.length === 0)
    return { text: translate(turn.w, "I don't have anything like that yet.") };
  const names = listInBold(error.names);
  const text = "I can't tell which one you mean. I have these: {names}.";
  return { text: formatAnswer(turn, text, { names }) };
}
