import { useEffect, useRef, useState } from 'react';
import { getAnnouncementText } from '../../../content/markdown/text/getAnnouncementText';
import type { Room, RoomMessage } from '../../../engine/records/roomTypes';
import { findNewMessages } from '../roomMessages';
import { findMe } from '../roomRules';

/**
 * Announces new messages to screen readers. The message list itself is not a live region, because
 * it would repeat an answer with each streamed word.
 */
export function RoomAnnouncer({ room: { messages, people } }: { room: Room }) {
  const known = useRef(messages);
  const [announcement, setAnnouncement] = useState('');
  const myId = findMe(people)?.id;
  useEffect(() => {
    const newMessages = findNewMessages(known.current, messages).filter(
      ({ authorId }) => authorId !== myId,
    );
    known.current = messages;
    if (newMessages.length === 0) return;
    const formatMessage = ({ authorName, text, files }: RoomMessage) =>
      `${authorName}: ${[text, ...files.map(({ name }) => name)].filter(Boolean).join(', ')}`;
    setAnnouncement(getAnnouncementText(newMessages.map(formatMessage).join('\n')));
  }, [messages, myId]);
  return (
    <div className="visually-hidden" aria-live="polite">
      {announcement}
    </div>
  );
}
