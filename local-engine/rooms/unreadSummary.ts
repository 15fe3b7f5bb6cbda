/*
 * Sums up what a member has missed in a room: one translated sentence with the count and the
 * names, and up to eight shortened lines. The unread messages are taken from the end of the latest
 * ones, after the member's own and empty ones are dropped.
 */
import { toPlainText } from '../../src/engine/plainText';
import { translate } from '../base/texts/language';
import { toSingleLine } from '../workspaces/threads/toSingleLine';
import { countUnread, markCaughtUp } from './readState';
import type { RoomContext } from './roomMembers';
import { RoomMessageSerializer } from './roomMessageSerializer';

const MAX_LINES = 8;
const MAX_LINE_LENGTH = 160;

interface MessageContent {
  text: string;
  files?: { name: string }[];
}

const plainTextOf = ({ text, files = [] }: MessageContent): string =>
  [toPlainText(text), ...files.map(({ name }) => `📎 ${name}`)].filter(Boolean).join(' ');

/**
 * Returns who wrote the unread messages and how each of the last ones begins. Marks the room as
 * read.
 */
export function summarizeUnread(context: RoomContext) {
  const { workspace, room } = context;
  // Must be read before `markCaughtUp` below.
  const count = countUnread(context);
  // Fetches more than needed, as the filter drops some: for 2 unread, the latest 14.
  const others = new RoomMessageSerializer(workspace, room)
    .listLatest(count * 3 + MAX_LINES)
    .filter((message) => message.authorId !== workspace.person && plainTextOf(message));
  // `slice(-0)` would return the whole list, so zero needs its own case.
  const unread = count > 0 ? others.slice(-count) : [];
  markCaughtUp(context);
  const names = [...new Set(unread.map(({ authorName }) => authorName))].join(', ');
  const summary =
    names && translate(workspace, 'New messages: {count}, from {names}.', { count, names });
  const lines = unread
    .slice(-MAX_LINES)
    .map(
      (message) => `${message.authorName}: ${toSingleLine(plainTextOf(message), MAX_LINE_LENGTH)}`,
    );
  return { summary, lines };
}
