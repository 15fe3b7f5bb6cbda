import { phrase } from '../../base/words/language';
import { Unclear } from '../tools/findNamed';
import type { Answer, Turn } from '../turn/turn';

/** Says which ones there are, where the words of a message fit none or several. */
export function sayUnclear({ w }: Pick<Turn, 'w'>, failure: unknown): Answer {
  if (!(failure instanceof Unclear)) throw failure;
  const names = failure.names.map((name) => `**${name}**`).join(', ');
  return names
    ? { text: phrase(w, 'I cannot tell which one you mean. There are: {names}.', { names }) }
    : { text: phrase(w, 'I have nothing like that yet.') };
}
