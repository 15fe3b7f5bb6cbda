import { toMarkdown } from '../../../src/engine/escapeMarkdown';
import { ApiError } from '../../base/http/apiError';
import { translate } from '../../base/texts/language';
import { localDateTimeOf } from '../../base/texts/timeZone';
import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';
import { requireBot } from '../bots/bots';
import { hideVaultValues } from '../vault/secrets';
import { withoutAttachmentTags } from './attachments';
import { listMessagesTo, toThreadMessage } from './messages';
import { listStoppedAnswers } from './stoppedAnswers';
import { getShownTitle, type Thread } from './threads';

const DAY = 24 * 3600_000;

/** Returns the text of a message, its question with the answer, and the names of its files. */
function formatMessage({ text, card, attachments = [] }: MessageRecord): string {
  const answer = card?.answeredText ?? card?.answered;
  const question = card && `**${toMarkdown(card.title)}**${answer ? ` ${answer}` : ''}`;
  const files = attachments.map(({ name }) => `📎 ${name}`);
  return [withoutAttachmentTags(text), question, ...files].filter(Boolean).join('\n\n');
}

/**
 * Returns the messages of a thread with their times, without tool steps. Throws if the period holds
 * none: an empty file would look like a finished export.
 */
export function exportMarkdown(w: Workspace, thread: Thread, days: number | null): string {
  const botName = requireBot(w, thread.botId).settings.name;
  const from = days === null ? 0 : w.clock.now() - days * DAY;
  const messages = thread.leafId ? listMessagesTo(w, thread.id, thread.leafId) : [];
  const stopped = listStoppedAnswers(w, thread.id, messages);
  const formatSection = (author: string, at: number, text: string) =>
    at < from || text === ''
      ? []
      : [`## ${toMarkdown(author)} · ${localDateTimeOf(w, at).join(' ')}\n\n${text}`];
  const parts = messages.flatMap((message) => {
    const { id, role, from: sender, at, kind } = message;
    const author = role === 'user' ? translate(w, 'You') : (sender?.name ?? botName);
    const text = kind === 'activity' ? '' : formatMessage(toThreadMessage(w, thread.id, message));
    const unfinished = stopped.filter(({ afterId }) => afterId === id);
    return [
      ...formatSection(author, at, text),
      ...unfinished.flatMap((answer) =>
        formatSection(`${botName} (${translate(w, 'stopped')})`, answer.at, answer.text),
      ),
    ];
  });
  if (parts.length === 0)
    throw new ApiError(409, 'no_messages', 'There are no messages in this period.');
  const page = [`# ${toMarkdown(`${botName}: ${getShownTitle(w, thread)}`)}`, ...parts].join(
    '\n\n',
  );
  return `${hideVaultValues(w, page)}\n`;
}
