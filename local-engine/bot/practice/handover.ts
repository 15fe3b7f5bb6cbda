/*
 * Answers the two messages with which a conversation moves to a new chat, recognized by how they
 * begin. A request for a summary gets one that is put together from the stored messages by
 * position and role, without a model. The opening message of the new chat gets a fixed reply.
 */
import { translate } from '../../base/texts/language';
import { withoutAttachmentTags } from '../../workspaces/threads/attachments';
import { listMessages } from '../../workspaces/threads/messages';
import { toSingleLine } from '../../workspaces/threads/toSingleLine';
import type { TurnHandler } from '../turn/turn';

const summaryPatterns = [
  /^write a short structured summary of this chat/i,
  /^сделай краткую структурированную выжимку/i,
];
const continuePatterns = [/^context from the previous chat/i, /^контекст из прошлого чата/i];

/**
 * Markdown signs are removed, so that a quoted message cannot bring a heading, a table or a code
 * block into the bullets.
 */
const toPlainLine = (text: string): string =>
  toSingleLine(withoutAttachmentTags(text).replace(/[#*`|>]/g, ''));

/** Summarizes the chat so that it can continue in a new one. */
const summarizeChat: TurnHandler = async ({ w, threadId }) => {
  const { messages } = listMessages(w, threadId, 60);
  // Requests for a summary are left out, as the current one would otherwise be the latest question
  // and appear under the next steps.
  const findTexts = (role: string) =>
    messages
      .filter((message) => message.role === role && message.text?.trim())
      .map((message) => toPlainLine(message.text ?? ''))
      .filter((text) => !summaryPatterns.some((request) => request.test(text)));
  const questions = findTexts('user');
  const bullets = (items: string[]) =>
    items.map((item) => `- ${item}`).join('\n') || `- ${translate(w, 'nothing yet')}`;
  const facts = translate(w, '{count} messages were read for this summary', {
    count: messages.length,
  });
  // The sections can overlap: a single message "Where is the tea?" is the goal, an open question
  // and the next step at once.
  const sections = {
    '1) Goal': questions.slice(0, 1),
    '2) Decided and done': findTexts('bot').slice(-3),
    '3) Key facts': [facts],
    '4) Open questions': questions.filter((text) => text.endsWith('?')).slice(-2),
    '5) Next steps': questions.slice(-1),
  };
  return {
    text: Object.entries(sections)
      .map(([title, items]) => `**${translate(w, title)}**\n${bullets(items)}`)
      .join('\n\n'),
  };
};

const continueChat: TurnHandler = async () => ({
  text: 'I have the summary of our earlier chat. Tell me which of the next steps comes first.',
});

/** Returns the handler for a message that moves a conversation to a new chat, or null. */
export function findHandoverHandler(text: string): TurnHandler | null {
  if (summaryPatterns.some((request) => request.test(text))) return summarizeChat;
  return continuePatterns.some((start) => start.test(text)) ? continueChat : null;
}
