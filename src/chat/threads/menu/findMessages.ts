import type { Message } from '../../../engine/records/types';
import { defaultGreetingText } from '../../../i18n/botText';
import { translate } from '../../../i18n/translate';
import { plainSnippet } from '../../tools/outline/plainSnippet';

const CHARS_BEFORE = 60;
const EXCERPT_LENGTH = 240;

/** Returns the text around a match. */
function getExcerpt(text: string, at: number): string {
  const start = at > CHARS_BEFORE ? at - CHARS_BEFORE : 0;
  const words = plainSnippet(text.slice(start, start + 2 * EXCERPT_LENGTH), EXCERPT_LENGTH);
  return start > 0 ? `…${words}` : words;
}

export interface FoundMessage {
  message: Message;
  excerpt: string;
}

/**
 * Returns the messages that contain the text, in the order of the feed. Tool steps are not
 * searched.
 */
export function findMessages(messages: Message[], query: string): FoundMessage[] {
  const searchText = query.trim().toLocaleLowerCase();
  if (!searchText) return [];
  return messages.flatMap((message) => {
    if (message.kind === 'activity') return [];
    const text = message.text === defaultGreetingText ? translate(message.text) : message.text;
    const at = text.toLocaleLowerCase().indexOf(searchText);
    return at < 0 ? [] : [{ message, excerpt: getExcerpt(text, at) }];
  });
}
