/*
 * Keeps the news that somebody was added to a room in two columns of their row in `members`.
 * `saveAddedNotice` fills them, `describeAddedNotice` turns them into an inbox row for the person
 * asking, and `clearAddedNotice` empties them again. A row whose `letInBy` is null has no news to
 * show.
 */
import { formatMarkdown } from '../base/texts/translatableText';
import { workspaceOf } from '../context';
import { publishInbox } from '../workspaces/threads/inboxRows';
import { getPersonName, type RoomContext } from './roomMembers';

/**
 * The acting person is stored as the one who let `person` in. This only updates, so the row of the
 * member must exist already; without it nothing is saved.
 */
export function saveAddedNotice({ workspace, room }: RoomContext, person: string): void {
  const sql = 'UPDATE members SET letInBy = ?, letInAt = ? WHERE home = ? AND person = ?';
  workspace.db.run(sql, workspace.person, workspace.clock.now(), room.id, person);
}

/**
 * Built from the room alone, so a person has at most one such row for each room, and a later
 * notice takes the same id.
 */
export const addedNoticeIdOf = ({ room }: RoomContext): string => `arrival-${room.id}`;

/**
 * Describes the inbox row that says that a person was added to a room. It stays until the person
 * opens the room.
 */
export function describeAddedNotice(context: RoomContext) {
  const { workspace, room } = context;
  const notice = workspace.db.first<{ letInBy: string; letInAt: number }>(
    'SELECT letInBy, letInAt FROM members WHERE home = ? AND person = ? AND letInBy IS NOT NULL',
    room.id,
    workspace.person,
  );
  // An empty list rather than null lets a caller join the rows of many rooms without a check.
  if (!notice) return [];
  const { title } = room.settings;
  const person = getPersonName(workspace, notice.letInBy);
  return [
    {
      id: addedNoticeIdOf(context),
      kind: 'message',
      title: person,
      text: formatMarkdown(workspace, {
        text: '**{person}** added you to the room “{room}”.',
        values: { person, room: title },
      }),
      at: notice.letInAt,
      unread: true,
      tab: 'inbox',
      room: { id: room.id, title },
    },
  ];
}

/**
 * The condition on `letInBy` makes a second call change no row, and the inbox is then not
 * published again.
 */
export function clearAddedNotice({ workspace, room }: RoomContext): void {
  const sql = `UPDATE members SET letInBy = NULL, letInAt = NULL
    WHERE home = ? AND person = ? AND letInBy IS NOT NULL`;
  if (workspace.db.run(sql, room.id, workspace.person) > 0)
    publishInbox(workspaceOf(workspace, workspace.person));
}
