import { toPlainText } from '../../../engine/plainText';
import type { Message } from '../../../engine/records/types';
import { redactSecrets } from '../../../engine/redactSecrets';
import { defaultGreetingText } from '../../../i18n/botText';
import { translate } from '../../../i18n/translate';
import { sliceFromMessage } from '../roomRules';

const MAX_MESSAGES = 40;
const MAX_TEXT_LENGTH = 220;

interface PreviewLine {
  id: string;
  message: Message;
  text: string;
  isIncluded: boolean;
}

/**
 * Returns the first message that is shared if the user selects "from this message" without
 * choosing one.
 */
export const getDefaultStart = (messages: readonly Message[]): string | null =>
  messages.at(-4)?.id ?? messages[0]?.id ?? null;

/** The default bot's greeting is kept in Russian and translated when it is shown. */
const getMessageText = ({ text }: Message): string =>
  text === defaultGreetingText ? translate(text) : text;

/** Previews the shared part of a chat. The engine hides secrets itself when it copies the chat. */
export function previewSharedChat(
  messages: readonly Message[],
  startId: string | null,
  hidesSecrets: boolean,
) {
  const included = sliceFromMessage(messages, startId);
  const first = messages.length - included.length;
  const redacted = new Map(
    hidesSecrets
      ? included.map((message) => [message.id, redactSecrets(getMessageText(message))] as const)
      : [],
  );
  const lines: PreviewLine[] = messages.slice(-MAX_MESSAGES).map((message) => ({
    id: message.id,
    message,
    text: toPlainText(redacted.get(message.id)?.text ?? getMessageText(message)).slice(
      0,
      MAX_TEXT_LENGTH,
    ),
    isIncluded: messages.indexOf(message) >= first,
  }));
  return {
    lines,
    messages: included.length,
    files: included.reduce((sum, { attachments }) => sum + (attachments?.length ?? 0), 0),
    hidden: [...redacted.values()].reduce((sum, { masked }) => sum + masked, 0),
  };
}
