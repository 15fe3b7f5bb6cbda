import { hasLiveScript } from '../../content/canvas/hasLiveScript';
import { htmlCardHeight } from '../../content/sandbox/htmlCardHeight';
import type { Message } from '../../engine/records/types';

type Carried = Pick<Message, 'html' | 'card' | 'attachments'>;

/** The room for what a message carries, as far as the message itself tells it. */
export function cardsRoom({ html, card, attachments = [] }: Carried): string[] {
  const pictures = attachments.filter(({ kind }) => kind === 'image').length;
  return [
    ...(card ? ['var(--card-room)'] : []),
    ...(html ? [`calc(var(--page-head-room) + ${htmlCardHeight(html)}px)`] : []),
    ...(html && hasLiveScript(html.html) ? ['var(--page-bar-room)'] : []),
    // Several pictures share a grid whose rows depend on their number and on the width.
    ...(pictures === 1 ? ['var(--picture-room)'] : []),
    ...Array<string>(attachments.length - pictures).fill('var(--file-room)'),
  ];
}

/** Keeps that room until the cards are loaded, so that the conversation does not jump then. */
export function CardsRoom({ message }: { message: Message }) {
  const rooms = cardsRoom(message);
  return rooms.length > 0 && <div style={{ height: `calc(${rooms.join(' + ')})` }} />;
}
