import { startAfterFirstScreen } from '../../engine/loading/firstScreen';
import { loadWithRetry } from '../../engine/loading/loadWithRetry';
import { createStore, type Store } from '../../engine/store';
import type { ScrollAnchor } from '../../shell/kit/scrollAnchor';
import type { PressTracker, trackPress } from '../../shell/kit/trackPress';
import { keepPlace, settleRows } from './keepPlace';
import { listenToGestures } from './listenToGestures';
import type { HeldRows } from './rowRange';
import { createScrollIntent, graceMs } from './scrollIntent';
import {
  distanceFromEnd,
  endOf,
  firstPin,
  leaveAfter,
  nearEnd,
  nextScrollPin,
  type ScrollPin,
} from './scrollPin';

export interface FeedPosition {
  isJumpShown: boolean;
  unseenCount: number;
}

interface LoadingState {
  /** Older messages are on their way. */
  isLoading: boolean;
  /** Somebody waits for one of them. */
  isSeeking: boolean;
}

/** The way from the rest of the chat to the feed. The object never changes. */
export interface FeedControl {
  /** The scrolling element. */
  ref: { current: HTMLDivElement | null };
  position: Store<FeedPosition>;
  /** Goes to the end and stays there: after a send, a continued answer, an edit. */
  pin: () => void;

  loading: Store<LoadingState>;

  /** The rows in the page; null for the newest. Only the feed itself changes them. */
  rows: Store<{ held: HeldRows | null }>;
  /** Replaces the rows in the page. The reader stays in his place, or gets to see a message. */
  showRows: (rows: HeldRows, messageId?: string) => void;
  /** To be called when changed rows have been laid out, before they are painted. */
  settle: () => void;
  /** A thread was opened: at its end, or at the start of what stands in place of messages. */
  open: (isAtEnd: boolean) => void;
  /** The page scrolls on the reader's behalf, which counts as his own scrolling. */
  expectJump: () => void;
  isFollowing: () => boolean;
  /** Follows the feed's element until the result is called. */
  connect: (onScroll: () => void) => () => void;
  /** From now on what is pressed stays in its place. The watch loads later than the feed. */
  holdPressed: (watch: typeof trackPress) => () => void;
}

/** Where a message stands that was jumped to, below the upper edge. */
const jumpMargin = 72;

/**
 * Whether the browser itself keeps the reader's place when something above it changes. Where it
 * does, a position set by hand would lose against a scroll that is still running. It does not at
 * the very top.
 */
const isAnchored = (feed: Element) => feed.scrollTop > 0 && CSS.supports('overflow-anchor', 'auto');

export function createFeedControl(now: () => number = () => performance.now()): FeedControl {
  const ref: FeedControl['ref'] = { current: null };
  const position = createStore<FeedPosition>({ isJumpShown: false, unseenCount: 0 });
  const rows = createStore<{ held: HeldRows | null }>({ held: null });
  const loading = createStore<LoadingState>({ isLoading: false, isSeeking: false });
  const intent = createScrollIntent(now);
  let pin = firstPin;
  /** Where the end was when the feed went there; the reader has not scrolled since. */
  let lastEnd = Number.POSITIVE_INFINITY;
  let putBack: (() => void) | null = null;
  /** What stands in place of messages is read from its start, however little room there is. */
  let isAtStart = false;
  let press: PressTracker | undefined;
  let fold: ScrollAnchor | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const isCutBelow = () => typeof rows.get().held?.last === 'string';
  function setPin(next: ScrollPin): void {
    pin = next;
    // While it follows, the browser itself holds the end in its place, see the styles.
    ref.current?.toggleAttribute('data-following', pin.isPinned);
  }
  const setPinned = (isPinned: boolean) => setPin({ ...pin, isPinned });

  function notePlace(feed: Element): void {
    settleRows(feed);
    putBack = pin.isPinned || isAnchored(feed) ? null : keepPlace(feed);
  }

  function noteJump(feed: Element): void {
    const away = intent.isHolding() ? nearEnd : leaveAfter;
    const isAway = !pin.isPinned || intent.isHolding();
    position.set({ isJumpShown: isCutBelow() || (isAway && distanceFromEnd(feed) > away) });
  }

  function goToEnd(): void {
    const feed = ref.current;
    if (!feed || !pin.isPinned || isAtStart || press?.isHeld()) return;
    const end = endOf(feed);
    if (Math.abs(feed.scrollTop - end) > 0.5) feed.scrollTop = end;
    const { scrollTop, scrollHeight, clientHeight } = feed;
    setPin({ isPinned: true, anchor: scrollTop, scrollHeight, clientHeight });
    lastEnd = scrollTop;
    noteJump(feed);
  }

  function follow(): void {
    const feed = ref.current;
    if (!feed) return;
    clearTimeout(timer);
    if (fold?.restorePosition()) {
      noteJump(feed);
      return;
    }
    const isMovedUp = feed.scrollTop < lastEnd - 1;
    // The gesture that let go has moved something else, such as a long block of code.
    if (!pin.isPinned && !isMovedUp) setPinned(true);
    if (pin.isPinned && isMovedUp && intent.isActive() && !intent.isHolding()) {
      timer = setTimeout(follow, graceMs + 1);
    } else if (pin.isPinned) {
      goToEnd();
    } else {
      putBack?.();
    }
    noteJump(feed);
  }

  function showMessage(messageId: string): void {
    const feed = ref.current;
    const message = document.getElementById(`message-${messageId}`);
    if (!feed || !message) return;
    const { top } = feed.getBoundingClientRect();
    feed.scrollTop += message.getBoundingClientRect().top - top - feed.clientTop - jumpMargin;
  }

  /** The feed is scrolled to a place of its own, wherever its end may be. */
  function letGo(): void {
    setPinned(false);
    lastEnd = Number.POSITIVE_INFINITY;
  }

  function leave(): void {
    const feed = ref.current;
    if (!feed || !pin.isPinned || endOf(feed) <= 1) return;
    intent.release();
    setPinned(false);
    noteJump(feed);
  }

  return {
    ref,
    position,
    loading,
    rows,
    isFollowing: () => pin.isPinned,
    expectJump: intent.jump,

    pin() {
      intent.hold();
      setPinned(true);
      // Whoever writes has stopped waiting for an old message.
      loading.set({ isSeeking: false });
      if (isCutBelow()) rows.set({ held: null });
      goToEnd();
    },

    open(isAtEnd) {
      putBack = null;
      isAtStart = !isAtEnd;
      setPin(firstPin);
      if (isAtEnd) goToEnd();
      else {
        letGo();
        if (ref.current) ref.current.scrollTop = 0;
      }
      position.set({ isJumpShown: false });
    },

    showRows(held, messageId) {
      const feed = ref.current;
      if (messageId) {
        letGo();
        putBack = () => {
          putBack = null;
          showMessage(messageId);
        };
      } else if (feed) {
        notePlace(feed);
      }
      rows.set({ held });
    },

    settle() {
      if (pin.isPinned) goToEnd();
      else putBack?.();
      if (ref.current) noteJump(ref.current);
    },

    connect(onScroll) {
      const feed = ref.current;
      const column = feed?.firstElementChild;
      if (!feed || !column) return () => {};
      let frame = 0;
      /** What stands below the feed takes some of its height while the jump button shows. */
      let followedHeight = 0;
      const endFold = startAfterFirstScreen(async () => {
        const { createScrollAnchor: holdFold } = await loadWithRetry(
          () => import('../../shell/kit/scrollAnchor'),
        );
        fold = holdFold(feed, {
          onPress() {
            if (!pin.isPinned) return;
            followedHeight = feed.clientHeight;
            letGo();
          },
          onSettled() {
            const { scrollTop, scrollHeight } = feed;
            const clientHeight = Math.max(feed.clientHeight, followedHeight);
            if (isCutBelow()) return;
            if (distanceFromEnd({ scrollTop, scrollHeight, clientHeight }) > nearEnd) return;
            setPinned(true);
            noteJump(feed);
          },
        });
        return fold.stop;
      });

      const scrolled = () => {
        const { scrollTop, scrollHeight, clientHeight } = feed;
        const [isActive, isHolding] = [intent.isActive(), intent.isHolding()];
        const next = nextScrollPin(pin, scrollTop, scrollHeight, clientHeight, isActive, isHolding);
        setPin(next.state);
        // The last row in the page is not the end of the thread.
        if (isCutBelow()) setPinned(false);
        else if (next.pull && !fold?.restorePosition()) {
          cancelAnimationFrame(frame);
          frame = requestAnimationFrame(goToEnd);
        }
        if (!pin.isPinned) lastEnd = Number.POSITIVE_INFINITY;
        notePlace(feed);
        noteJump(feed);
        onScroll();
      };

      const observer = new ResizeObserver(follow);
      observer.observe(column);
      observer.observe(feed);
      feed.addEventListener('scroll', scrolled, { passive: true });
      const endGestures = listenToGestures(feed, intent, leave);
      return () => {
        observer.disconnect();
        feed.removeEventListener('scroll', scrolled);
        endGestures();
        endFold();
        cancelAnimationFrame(frame);
        clearTimeout(timer);
      };
    },

    holdPressed(watch) {
      press = ref.current ? watch(ref.current, follow) : undefined;
      return () => press?.stop();
    },
  };
}
