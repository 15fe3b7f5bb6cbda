import { hasLiveScript } from '../../content/canvas/hasLiveScript';
import { htmlCardHeight } from '../../content/sandbox/htmlCardHeight';
import type { Message } from '../../engine/records/types';

type CardContents = Pick<Message, 'html' | 'card' | 'attachments'>;

/** Estimates the heights of a message's cards and files as CSS values. */
export function getCardHeights({ html, card, attachments = [] }: CardContents): string[] {
  const pictures = attachments.filter(({ kind }) => kind === 'image').length;
  return [
    ...(card ? ['var(--card-room)'] : []),
    ...(html ? [`calc(var(--page-head-room) + ${htmlCardHeight(html)}px)`] : []),
    ...(html && hasLiveScript(html.html) ? ['var(--page-bar-room)'] : []),
    // Several images share a grid. Its height depends on their number and on the width, so it is
    // not estimated.
    ...(pictures === 1 ? ['var(--picture-room)'] : []),
    ...Array<string>(attachments.length - pictures).fill('var(--file-room)'),
  ];
}

/** Reserves space until the cards have loaded, so that the conversation does not jump. */
export function CardsPlaceholder({ message }: { message: Message }) {
  const heights = getCardHeights(message);
  return heights.length > 0 && <div style={{ height: `calc(${heights.join(' + ')})` }} />;
}
