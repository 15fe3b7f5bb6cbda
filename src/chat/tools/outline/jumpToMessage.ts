import { tell } from '../../../engine/pageEvents';
import './jumpToMessage.css';

const flashClass = 'jump-flash-seq69';
const flashMs = 1600;
const mostLooks = 30;

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

/** The feed is still loading older messages, so the one that is wanted may yet come. */
const isFeedLoading = () => document.querySelector('.chat-feed[aria-busy="true"]') !== null;

async function waitForMessage(id: string): Promise<HTMLElement | null> {
  await wait(60);
  for (let looks = 0; looks < mostLooks; looks += isFeedLoading() ? 0 : 1) {
    const message = document.getElementById(id);
    if (message) return message;
    await wait(100);
  }
  return null;
}

function findScroller(element: Element): Element | null {
  for (let parent = element.parentElement; parent; parent = parent.parentElement) {
    const canScroll = /auto|scroll/.test(getComputedStyle(parent).overflowY);
    if (canScroll && parent.scrollHeight > parent.clientHeight) return parent;
  }
  return null;
}

function scrollToTop(message: HTMLElement): void {
  const scroller = findScroller(message);
  if (!scroller) {
    message.scrollIntoView({ block: 'start' });
    return;
  }
  const margin = Number.parseFloat(getComputedStyle(message).scrollMarginTop) || 0;
  const edge = scroller.getBoundingClientRect().top + scroller.clientTop;
  scroller.scrollTop += message.getBoundingClientRect().top - edge - margin;
}

function isOutOfSight(message: Element): boolean {
  const { top, bottom } = message.getBoundingClientRect();
  return bottom <= 0 || top >= window.innerHeight;
}

/** Shows a message of the current thread, wherever it stands, and makes it flash. */
export async function jumpToMessage(messageId: string): Promise<void> {
  tell('tolva:reveal-message-seq62', { id: messageId });
  const message = await waitForMessage(`message-${messageId}`);
  if (!message) return;
  message.classList.add(flashClass);
  setTimeout(() => message.classList.remove(flashClass), flashMs);
  await nextFrame();
  scrollToTop(message);
  // Pictures above it may have come meanwhile.
  await wait(180);
  if (isOutOfSight(message)) scrollToTop(message);
}
