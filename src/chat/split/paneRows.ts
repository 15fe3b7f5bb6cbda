import type { Message } from '../../engine/records/types';
import type { LiveDraft } from '../../shell/engineState/types';
import { isDraftShown } from '../message/chooseRenderer';
import { type FeedRow, feedRows } from '../message/feedRows';

/** The older ones are read in the chat itself, which loads and frees them as needed. */
export const MOST_PANE_MESSAGES = 60;

const hasContent = ({ text, html, card, widget, secret, signIn, attachments }: Message) =>
  text.trim() !== '' || Boolean(html || card || widget || secret || signIn || attachments?.length);

/** What was said, without the steps in between. */
export const isFeedMessage = (message: Message): boolean =>
  message.kind !== 'activity' &&
  message.kind !== 'tool' &&
  !message.helperIntro &&
  hasContent(message);

const separator = '\n';

/** One text for all drafts on screen, so that a growing answer changes nothing here. */
export const draftKeysOf = (drafts: LiveDraft[]): string =>
  drafts
    .filter(({ text }) => isDraftShown(text))
    .map(({ key }) => key)
    .join(separator);

export function paneRows(messages: Message[], drafts: string, now: number): FeedRow[] {
  const shown = messages.filter(isFeedMessage).slice(-MOST_PANE_MESSAGES);
  const draftKeys = drafts ? drafts.split(separator) : [];
  return feedRows({ messages: shown, thread: shown, draftKeys, mode: 'hidden', now });
}
