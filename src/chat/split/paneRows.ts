import type { Message } from '../../engine/records/types';
import type { LiveDraft } from '../../shell/engineState/types';
import { isDraftVisible } from '../message/chooseRenderer';
import { buildFeedRows, type FeedRow } from '../message/feedRows';

/**
 * Limits the messages while the main chat shows the same thread. It may have loaded thousands,
 * and renders only those near the reader.
 */
const MAX_REPEATED_MESSAGES = 60;

const hasContent = ({ text, html, card, widget, secret, signIn, attachments }: Message) =>
  text.trim() !== '' || Boolean(html || card || widget || secret || signIn || attachments?.length);

/** Returns true for messages with content. Tool steps are not shown. */
export const isFeedMessage = (message: Message): boolean =>
  message.kind !== 'activity' &&
  message.kind !== 'tool' &&
  !message.helperIntro &&
  hasContent(message);

const separator = '\n';

/**
 * Joins the keys of the visible drafts to one string. A growing answer does not change this
 * string, so it causes no render.
 */
export const joinDraftKeys = (drafts: LiveDraft[]): string =>
  drafts
    .filter(({ text }) => isDraftVisible(text))
    .map(({ key }) => key)
    .join(separator);

export function buildPaneRows(
  messages: Message[],
  drafts: string,
  isSameChat: boolean,
  now: number,
): FeedRow[] {
  const all = messages.filter(isFeedMessage);
  const visible = isSameChat ? all.slice(-MAX_REPEATED_MESSAGES) : all;
  const draftKeys = drafts ? drafts.split(separator) : [];
  return buildFeedRows({ messages: visible, thread: visible, draftKeys, mode: 'hidden', now });
}
