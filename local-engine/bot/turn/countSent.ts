import type { ModelMessage } from 'ai';
import { countTokens } from './tokens';

/** What makers count for a usual picture. */
const PICTURE = 1000;

/** About how many tokens a conversation takes, where its server does not count them. */
export const countSent = (messages: ModelMessage[]): number =>
  messages
    .flatMap(({ content }): (string | object)[] =>
      typeof content === 'string' ? [content] : content,
    )
    .reduce<number>((sum, part) => {
      const isFile =
        typeof part === 'object' && 'type' in part && /image|file/.test(`${part.type}`);
      return sum + (isFile ? PICTURE : countTokens(JSON.stringify(part)));
    }, 0);
