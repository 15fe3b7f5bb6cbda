/*
 * Turns the branch of a thread that ends at its current leaf into one Markdown page. Each stored
 * message is masked, given its author and time, and kept as a list of sections under its id.
 * Answers that were stopped are then added behind the message they followed, and the lists are
 * joined in the order of the branch. The work runs in steps, because a long thread would otherwise
 * hold up everything else in the process.
 */
import { toMarkdown } from '../../../src/engine/toMarkdown';
import { calculateInSteps } from '../../base/database/runInSteps';
import { ApiError } from '../../base/http/apiError';
import { letOthersPass } from '../../base/letOthersPass';
import { translate } from '../../base/texts/language';
import { dateTimeIn, timeZoneOf } from '../../base/texts/timeZone';
import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';
import { requireBot } from '../bots/bots';
import { createVaultMask } from '../vault/secrets';
import { withoutAttachmentTags } from './attachments';
import { listIdsTo, requireMessage, toThreadMessage } from './messages';
import { listStoppedAnswers } from './stoppedAnswers';
import { getShownTitle, type Thread } from './threads';

const DAY = 24 * 3600_000;

/** Returns the text of a message, its question with the answer, and the names of its files. */
function formatMessage({ text, card, attachments = [] }: MessageRecord): string {
  // The wording of the answer takes precedence over the bare choice. A message without a card
  // yields no question, and the filter below removes the gap.
  const answer = card?.answeredText ?? card?.answered;
  const question = card && `**${toMarkdown(card.title)}**${answer ? ` ${answer}` : ''}`;
  const files = attachments.map(({ name }) => `📎 ${name}`);
  return [withoutAttachmentTags(text), question, ...files].filter(Boolean).join('\n\n');
}

/**
 * Returns the messages of a thread with their times, without tool steps. Throws if the period holds
 * none: an empty file would look like a finished export.
 */
export async function exportMarkdown(
  w: Workspace,
  thread: Thread,
  days: number | null,
): Promise<string> {
  const hide = createVaultMask(w);
  const botName = hide(requireBot(w, thread.botId).settings.name);
  // With 7 days, this is the current time minus 604,800,000 ms. Null starts at 0 and so takes in
  // the whole thread.
  const from = days === null ? 0 : w.clock.now() - days * DAY;
  const timeZone = timeZoneOf(w);
  // Returns a list with one section or none, so that skipped messages vanish when the lists are
  // flattened. A message exactly at the limit is kept.
  const formatSection = (author: string, at: number, text: string) =>
    at < from || text === ''
      ? []
      : [`## ${toMarkdown(author)} · ${dateTimeIn(timeZone, at).join(' ')}\n\n${text}`];
  const formatStored = (stored: MessageRecord): string[] => {
    const { text: written, wording, card, attachments, from } = stored;
    const shown = hide({ text: written, wording, card, attachments, from });
    // The masked fields must come last to replace the stored ones. `cardPicture` is not among
    // them, so it is cleared.
    const message = { ...stored, cardPicture: undefined, ...shown };
    const { role, from: sender, at, kind, automation } = message;
    const userName = translate(w, automation ? 'Automation' : 'You');
    const author = role === 'user' ? userName : (sender?.name ?? botName);
    const text = kind === 'activity' ? '' : formatMessage(toThreadMessage(w, thread.id, message));
    return formatSection(author, at, text);
  };
  const ids = thread.leafId ? listIdsTo(w, thread.id, thread.leafId) : [];
  await letOthersPass();
  const messages: Pick<MessageRecord, 'id' | 'turnId'>[] = [];
  const sections = new Map<string, string[]>();
  const formatAll = function* () {
    for (const id of ids) {
      const message = requireMessage(w, thread.id, id);
      messages.push({ id, turnId: message.turnId });
      // The entry is set even if its list is empty, because a stopped answer may still have to be
      // added to it.
      sections.set(id, formatStored(message));
      yield;
    }
  };
  await calculateInSteps(formatAll());
  for (const answer of listStoppedAnswers(w, thread.id, messages)) {
    const author = `${botName} (${translate(w, 'stopped')})`;
    // A map keeps the order of insertion, so the answer lands between its message and the next
    // one. Its text has not been masked before.
    sections.get(answer.afterId)?.push(...formatSection(author, answer.at, hide(answer.text)));
  }
  const parts = [...sections.values()].flat();
  if (parts.length === 0)
    throw new ApiError(409, 'no_messages', 'There are no messages in this period.');
  const page = [`# ${toMarkdown(`${botName}: ${hide(getShownTitle(w, thread))}`)}`, ...parts].join(
    '\n\n',
  );
  return `${page}\n`;
}
