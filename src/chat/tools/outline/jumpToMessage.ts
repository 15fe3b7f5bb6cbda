import { emitPageEvent } from '../../../engine/pageEvents';
import { findScrollParent } from '../../../shell/kit/findScrollParent';
import { flash } from '../../../shell/kit/flash';
import { findTextRanges } from '../find/findTextRanges';
import './jumpToMessage.css';

const wordsName = 'tolva-found-words';
const wordsMs = 5000;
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

/** Of a message that waits for a decision, the question is what one has come for. */
const findWanted = (message: HTMLElement): HTMLElement =>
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

/** Marks the words in the message, and shows them where they stand further down in it. */
function showWords(message: HTMLElement, words: readonly string[]): void {
  const found = words.flatMap((text) => findTextRanges(message, text).slice(0, 1))[0];
  if (!found) return;
  if (typeof Highlight !== 'undefined' && CSS.highlights) {
    const highlight = new Highlight(found);
    CSS.highlights.set(wordsName, highlight);
    setTimeout(() => {
      if (CSS.highlights.get(wordsName) === highlight) CSS.highlights.delete(wordsName);
    }, wordsMs);
  }
  const scroller = findScrollParent(message);
  if (!scroller) return;
  const { top, height } = scroller.getBoundingClientRect();
  const place = found.getBoundingClientRect().top - top;
  if (place > height * 0.8) scroller.scrollTop += place - height / 3;
}

/**
 * Shows a message of the current thread, wherever it stands, and makes it flash. Of a message that was
 * found it shows the words, the first of those that stand in it.
 */
export async function jumpToMessage(
  messageId: string,
  words: readonly string[] = [],
): Promise<void> {
  emitPageEvent('tolva:reveal-message-seq62', { id: messageId });
  const message = await waitForMessage(`message-${messageId}`);
  if (!message) return;
  flash(message);
  await nextFrame();
  scrollToTop(findWanted(message));
  // Pictures above it may have come meanwhile.
  await wait(180);
  if (isOutOfSight(message)) scrollToTop(findWanted(message));
  showWords(message, words);
}
