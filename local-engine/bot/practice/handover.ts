import { withoutTags } from '../../homes/threads/attachments';
import { pageOfMessages } from '../../homes/threads/messages';
import { inOneLine } from '../../homes/threads/oneLine';
import type { Script } from '../turn/turn';

const requests = [
  /^write a short structured summary of this chat/i,
  /^сделай краткую структурированную выжимку/i,
];
const continuations = [/^context from the previous chat/i, /^контекст из прошлого чата/i];

const line = (text: string): string => inOneLine(withoutTags(text).replace(/[#*`|>]/g, ''));

/** Sums the chat up from its own messages, so that it can go on in a clean one. */
const sumUp: Script = async (turn) => {
  const { messages } = pageOfMessages(turn.w, turn.threadId, 60);
  const said = (role: string) =>
    messages
      .filter((message) => message.role === role && message.text?.trim())
      .map((message) => line(message.text ?? ''))
      .filter((text) => !requests.some((request) => request.test(text)));
  const asked = said('user');
  const bullets = (items: string[]) =>
    items.map((item) => `- ${item}`).join('\n') || '- nothing yet';
  return {
    text: [
      `**1) Goal**\n${bullets(asked.slice(0, 1))}`,
      `**2) Decided and done**\n${bullets(said('bot').slice(-3))}`,
      `**3) Key facts**\n- ${messages.length} messages were read for this summary`,
      `**4) Open questions**\n${bullets(asked.filter((text) => text.endsWith('?')).slice(-2))}`,
      `**5) Next steps**\n${bullets(asked.slice(-1))}`,
    ].join('\n\n'),
  };
};

const goOn: Script = async () => ({
  text: 'I have the summary of our earlier chat. Tell me which of the next steps comes first.',
});

/** The script for a message that moves a conversation to a clean chat, or none. */
export function handoverScript(text: string): Script | null {
  if (requests.some((request) => request.test(text))) return sumUp;
  return continuations.some((start) => start.test(text)) ? goOn : null;
}
