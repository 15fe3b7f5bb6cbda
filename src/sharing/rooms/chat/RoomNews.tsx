import { useEffect, useRef, useState } from 'react';
import { readable } from '../../../content/markdown/text/readable';
import type { Room, RoomMessage } from '../../../engine/records/roomTypes';
import { findNews } from '../roomMessages';
import { meIn } from '../roomRules';

/** Tells those who hear the page what others have said. The list itself would tell an answer again
 * with each word that it gains. */
export function RoomNews({ room: { messages, people } }: { room: Room }) {
  const known = useRef(messages);
  const [words, setWords] = useState('');
  const myId = meIn(people)?.id;
  useEffect(() => {
    const news = findNews(known.current, messages).filter(({ authorId }) => authorId !== myId);
    known.current = messages;
    if (news.length === 0) return;
    const wordsOf = ({ authorName, text, files }: RoomMessage) =>
      `${authorName}: ${[text, ...files.map(({ name }) => name)].filter(Boolean).join(', ')}`;
    setWords(readable(news.map(wordsOf).join('\n')));
  }, [messages, myId]);
  return (
    <div className="visually-hidden" aria-live="polite">
      {words}
    </div>
  );
}
