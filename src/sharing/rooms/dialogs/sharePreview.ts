import { toPlainText } from '../../../engine/plainText';
import type { Message } from '../../../engine/records/types';
import { redactSecrets } from '../../../engine/redactSecrets';
import { defaultGreetingText } from '../../../i18n/botText';
import { translate } from '../../../i18n/translate';
import { sliceFromMessage } from '../roomRules';

const SHOWN_MESSAGES = 40;
const SHOWN_LETTERS = 220;

interface PreviewLine {
  id: string;
  message: Message;
  text: string;
  isIncluded: boolean;
}

/** Where "from this message" begins before anybody has chosen a message. */
export const usualStart = (messages: readonly Message[]): string | null =>
  messages.at(-4)?.id ?? messages[0]?.id ?? null;

/** A new bot greets in the language of its reader. */
const wordsOf = ({ text }: Message): string =>
  text === defaultGreetingText ? translate(text) : text;

/** What the people in the room will see of a chat. The engine hides the secrets in its own copy. */
export function previewShare(
  messages: readonly Message[],
  startId: string | null,
  hidesSecrets: boolean,
) {
  const included = sliceFromMessage(messages, startId);
  const first = messages.length - included.length;
  const redacted = new Map(
    hidesSecrets
      ? included.map((message) => [message.id, redactSecrets(wordsOf(message))] as const)
      : [],
  );
  const lines: PreviewLine[] = messages.slice(-SHOWN_MESSAGES).map((message) => ({
    id: message.id,
    message,
    text: toPlainText(redacted.get(message.id)?.text ?? wordsOf(message)).slice(0, SHOWN_LETTERS),
    isIncluded: messages.indexOf(message) >= first,
  }));
  return {
    lines,
    messages: included.length,
    files: included.reduce((sum, { attachments }) => sum + (attachments?.length ?? 0), 0),
    hidden: [...redacted.values()].reduce((sum, { masked }) => sum + masked, 0),
  };
}
