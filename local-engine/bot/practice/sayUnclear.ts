import { phrase } from '../../base/words/language';
import { Elsewhere } from '../tools/elsewhere';
import { Unclear } from '../tools/findNamed';
import type { Answer, Turn } from '../turn/turn';

const askOwner =
  '**{name}** belongs to **{owner}**. Please ask {owner}: I can change only what is mine.';

/** Says which ones there are, where the words of a message fit none or several, or whose it is. */
export function sayUnclear({ w }: Pick<Turn, 'w'>, failure: unknown): Answer {
  if (failure instanceof Elsewhere) {
    const { what: name, owner } = failure;
    return { text: phrase(w, askOwner, { name, owner }) };
  }
  if (!(failure instanceof Unclear)) throw failure;
  const names = failure.names.map((name) => `**${name}**`).join(', ');
  return names
    ? { text: phrase(w, 'I cannot tell which one you mean. There are: {names}.', { names }) }
    : { text: phrase(w, 'I have nothing like that yet.') };
}
