import { emitPageEvent } from '../../../engine/pageEvents';
import { findScrollParent } from '../../../shell/kit/findScrollParent';
import { flash } from '../../../shell/kit/flash';
import { findTextRanges } from '../find/findTextRanges';
import './jumpToMessage.css';

const HIGHLIGHT_NAME = 'tolva-found-words';
const HIGHLIGHT_MS = 5000;
const MAX_ATTEMPTS = 30;

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

/** Returns true while older messages are loading. The requested message may be one of them. */
const isFeedLoading = () => document.querySelector('.chat-feed[aria-busy="true"]') !== null;

async function waitForMessage(id: string): Promise<HTMLElement | null> {
  await wait(60);
  for (let attempts = 0; attempts < MAX_ATTEMPTS; attempts += isFeedLoading() ? 0 : 1) {
    const message = document.getElementById(id);
    if (message) return message;
    await wait(100);
  }
  return null;
}

/** If the message contains an open approval card, the jump goes to the card. */
const findJumpTarget = (message: HTMLElement): HTMLElement =>
  message.querySelector<HTMLElement>('.approval-r12:not(.is-settled)') ?? message;

function scrollToTop(message: HTMLElement): void {
  const scroller = findScrollParent(message);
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

/** Highlights the first of these words in the message, and scrolls to it if it is further down. */
function highlightWords(message: HTMLElement, words: readonly string[]): void {
  const found = words.flatMap((text) => findTextRanges(message, text).slice(0, 1))[0];
  if (!found) return;
  if (typeof Highlight !== 'undefined' && CSS.highlights) {
    const highlight = new Highlight(found);
    CSS.highlights.set(HIGHLIGHT_NAME, highlight);
    setTimeout(() => {
      if (CSS.highlights.get(HIGHLIGHT_NAME) === highlight) CSS.highlights.delete(HIGHLIGHT_NAME);
    }, HIGHLIGHT_MS);
  }
  const scroller = findScrollParent(message);
  if (!scroller) return;
  const { top, height } = scroller.getBoundingClientRect();
  const offset = found.getBoundingClientRect().top - top;
  if (offset > height * 0.8) scroller.scrollTop += offset - height / 3;
}

let lastJump = 0;

/**
 * Jumps to a message of the current thread, even if it is not loaded yet, and flashes it. `words`
 * are search words to highlight. A later jump ends this one. Returns false if the shown version of
 * the conversation does not contain the message.
 */
export async function jumpToMessage(
  messageId: string,
  words: readonly string[] = [],
): Promise<boolean> {
  const number = ++lastJump;
  emitPageEvent('tolva:reveal-message-seq62', { id: messageId });
  const message = await waitForMessage(`message-${messageId}`);
  if (number !== lastJump) return true;
  if (!message) return false;
  flash(message);
  await nextFrame();
  scrollToTop(findJumpTarget(message));
  // Images above the message may have loaded and moved it.
  await wait(180);
  if (number !== lastJump) return true;
  if (isOutOfSight(message)) scrollToTop(findJumpTarget(message));
  highlightWords(message, words);
  return true;
}
