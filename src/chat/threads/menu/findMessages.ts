import type { Message } from '../../../engine/records/types';
import { defaultGreetingText } from '../../../i18n/botText';
import { translate } from '../../../i18n/translate';
import { plainSnippet } from '../../tools/outline/plainSnippet';

const lead = 60;
const length = 240;

/** The words around the place where the search found something. */
function excerpt(text: string, at: number): string {
  const start = at > lead ? at - lead : 0;
  const words = plainSnippet(text.slice(start, start + 2 * length), length);
  return start > 0 ? `…${words}` : words;
}

export interface FoundMessage {
  message: Message;
  excerpt: string;
}

/** The messages that contain the words, in the order of the feed. Steps of the work do not count. */
export function findMessages(messages: Message[], query: string): FoundMessage[] {
  const words = query.trim().toLocaleLowerCase();
  if (!words) return [];
  return messages.flatMap((message) => {
    if (message.kind === 'activity') return [];
    const text = message.text === defaultGreetingText ? translate(message.text) : message.text;
    const at = text.toLocaleLowerCase().indexOf(words);
    return at < 0 ? [] : [{ message, excerpt: excerpt(text, at) }];
  });
}
