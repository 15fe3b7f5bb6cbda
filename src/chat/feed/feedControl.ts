import { startAfterFirstScreen } from '../../engine/loading/firstScreen';
import { loadWithRetry } from '../../engine/loading/loadWithRetry';
import { createStore, type Store } from '../../engine/store';
import type { ScrollAnchor } from '../../shell/kit/scrollAnchor';
import type { PressTracker, trackPress } from '../../shell/kit/trackPress';
import { keepScrollPosition, markSettledRows } from './keepScrollPosition';
import { listenToScrollGestures } from './listenToScrollGestures';
import type { HeldRows } from './rowRange';
import { createScrollIntent, GESTURE_EFFECT_MS } from './scrollIntent';
import {
  distanceFromEnd,
  getEndPosition,
  initialPin,
  LEAVE_END_DISTANCE,
  NEAR_END_DISTANCE,
  nextScrollPin,
  type ScrollPin,
} from './scrollPin';

export interface FeedPosition {
  isJumpShown: boolean;
  unseenCount: number;
}

interface LoadingState {
  isLoading: boolean;
  /** The reader has jumped to a message that is not loaded yet. */
  isSeeking: boolean;
}

/** Controls the feed from other parts of the chat. The object never changes. */
export interface FeedControl {
  /** The scrolling element. */
  ref: { current: HTMLDivElement | null };
  position: Store<FeedPosition>;
  /** Scrolls to the end and stays there, for example after a message was sent. */
  pin: () => void;

  loading: Store<LoadingState>;

  /** The rendered rows. Null renders the newest ones. Only the feed itself changes this. */
  rows: Store<{ held: HeldRows | null }>;
  /** Changes the rendered rows. Keeps the scroll position, or scrolls to the given message. */
  showRows: (rows: HeldRows, messageId?: string) => void;
  /** Call this after changed rows have been laid out and before they are painted. */
  afterLayout: () => void;
  /**
   * Resets the feed for a newly opened thread. Scrolls to the end of the messages, or to the top
   * of the content that replaces them.
   */
  open: (isAtEnd: boolean) => void;
  /**
   * Announces that the page is about to scroll at the reader's request, so that this counts as
   * the reader's own scrolling.
   */
  announceScroll: () => void;
  isFollowing: () => boolean;
  /**
   * Stops the feed from following its end until the returned function is called. Otherwise a
   * message that grows while the user edits it would move up, out of view.
   */
  holdStill: () => () => void;
  /** Attaches the listeners to the feed's element and returns a function that removes them. */
  connect: (onScroll: () => void) => () => void;
  /**
   * Keeps a pressed element in place while the feed changes. The module for this loads after the
   * feed.
   */
  keepPressedInPlace: (trackPresses: typeof trackPress) => () => void;
}

/**
 * The distance in pixels between the top of the feed and a message that the reader has jumped to.
 */
const JUMP_MARGIN = 72;

/**
 * Returns true if the browser's scroll anchoring keeps the reader's position. Setting the
 * position as well would conflict with a scroll that is still running. Scroll anchoring does not
 * work at the very top.
 */
const isAnchored = (feed: Element) => feed.scrollTop > 0 && CSS.supports('overflow-anchor', 'auto');

export function createFeedControl(now: () => number = () => performance.now()): FeedControl {
  const ref: FeedControl['ref'] = { current: null };
  const position = createStore<FeedPosition>({ isJumpShown: false, unseenCount: 0 });
  const rows = createStore<{ held: HeldRows | null }>({ held: null });
  const loading = createStore<LoadingState>({ isLoading: false, isSeeking: false });
  const intent = createScrollIntent(now);
  let pin = initialPin;
  /**
   * The scroll position of the feed's end when the feed last scrolled there. Infinity once the
   * reader has scrolled away.
   */
  let lastEnd = Number.POSITIVE_INFINITY;
  let restorePosition: (() => void) | null = null;
  /**
   * True while other content replaces the messages. The reader sees the top of that content
   * first, even if it is taller than the feed.
   */
  let isAtStart = false;
  let isHeldStill = false;
  let press: PressTracker | undefined;
  let scrollAnchor: ScrollAnchor | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const hasRowsBelow = () => typeof rows.get().held?.last === 'string';
  function setPin(next: ScrollPin): void {
    pin = next;
    // The stylesheet uses this attribute to let scroll anchoring hold the end in place.
    ref.current?.toggleAttribute('data-following', pin.isPinned && !isHeldStill);
  }
  const setPinned = (isPinned: boolean) => setPin({ ...pin, isPinned });

  function savePosition(feed: Element): void {
    markSettledRows(feed);
    restorePosition = pin.isPinned || isAnchored(feed) ? null : keepScrollPosition(feed);
  }

  function updateJumpButton(feed: Element): void {
    const minDistance = intent.isHolding() ? NEAR_END_DISTANCE : LEAVE_END_DISTANCE;
    const isAway = !pin.isPinned || intent.isHolding();
    position.set({
      isJumpShown:
        hasRowsBelow() ||
        (isAway && distanceFromEnd(feed) > minDistance) ||
        // The feed takes the button's room when it goes, and a pressed control would move away.
        (position.get().isJumpShown && press?.isHeld() === true),
    });
  }

  function scrollToEnd(): void {
    const feed = ref.current;
    if (!feed || !pin.isPinned || isAtStart || isHeldStill || press?.isHeld()) return;
    const end = getEndPosition(feed);
    if (Math.abs(feed.scrollTop - end) > 0.5) feed.scrollTop = end;
    const { scrollTop, scrollHeight, clientHeight } = feed;
    setPin({ isPinned: true, anchor: scrollTop, scrollHeight, clientHeight });
    lastEnd = scrollTop;
    updateJumpButton(feed);
  }

  function handleResize(): void {
    const feed = ref.current;
    if (!feed) return;
    clearTimeout(timer);
    if (scrollAnchor?.restorePosition()) {
      updateJumpButton(feed);
      return;
    }
    const isMovedUp = feed.scrollTop < lastEnd - 1;
    // The reader's gesture has not moved the feed. It has scrolled something else, such as a long
    // code block, so the feed follows its end again.
    if (!pin.isPinned && !isMovedUp) setPinned(true);
    if (pin.isPinned && isMovedUp && intent.isActive() && !intent.isHolding()) {
      timer = setTimeout(handleResize, GESTURE_EFFECT_MS + 1);
    } else if (pin.isPinned) {
      scrollToEnd();
    } else {
      restorePosition?.();
    }
    updateJumpButton(feed);
  }

  function showMessage(messageId: string): void {
    const feed = ref.current;
    const message = document.getElementById(`message-${messageId}`);
    if (!feed || !message) return;
    const { top } = feed.getBoundingClientRect();
    feed.scrollTop += message.getBoundingClientRect().top - top - feed.clientTop - JUMP_MARGIN;
  }

  /** Stops following the end of the feed, because the feed scrolls to another position. */
  function unpin(): void {
    setPinned(false);
    lastEnd = Number.POSITIVE_INFINITY;
  }

  function handleLeaveEnd(): void {
    const feed = ref.current;
    if (!feed || !pin.isPinned || getEndPosition(feed) <= 1) return;
    intent.release();
    setPinned(false);
    updateJumpButton(feed);
  }

  return {
    ref,
    position,
    loading,
    rows,
    isFollowing: () => pin.isPinned,
    announceScroll: intent.jump,

    holdStill() {
      const hold = (isHeld: boolean) => {
        isHeldStill = isHeld;
        setPin(pin);
      };
      hold(true);
      return () => hold(false);
    },

    pin() {
      intent.hold();
      setPinned(true);
      // If the reader has jumped to an older message that is still loading, the feed no longer
      // scrolls to it.
      loading.set({ isSeeking: false });
      if (hasRowsBelow()) rows.set({ held: null });
      scrollToEnd();
    },

    open(isAtEnd) {
      restorePosition = null;
      isAtStart = !isAtEnd;
      setPin(initialPin);
      if (isAtEnd) scrollToEnd();
      else {
        unpin();
        if (ref.current) ref.current.scrollTop = 0;
      }
      position.set({ isJumpShown: false });
    },

    showRows(held, messageId) {
      const feed = ref.current;
      if (messageId) {
        unpin();
        restorePosition = () => {
          restorePosition = null;
          showMessage(messageId);
        };
      } else if (feed) {
        savePosition(feed);
      }
      rows.set({ held });
    },

    afterLayout() {
      if (pin.isPinned) scrollToEnd();
      else restorePosition?.();
      if (ref.current) updateJumpButton(ref.current);
    },

    connect(onScroll) {
      const feed = ref.current;
      const column = feed?.firstElementChild;
      if (!feed || !column) return () => {};
      let frame = 0;
      /**
       * The height of the feed while it followed its end. The jump button appears later and
       * reduces the height.
       */
      let followedHeight = 0;
      const stopScrollAnchor = startAfterFirstScreen(async () => {
        const { createScrollAnchor } = await loadWithRetry(
          () => import('../../shell/kit/scrollAnchor'),
        );
        scrollAnchor = createScrollAnchor(feed, {
          onPress() {
            if (!pin.isPinned) return;
            followedHeight = feed.clientHeight;
            unpin();
          },
          onSettled() {
            const { scrollTop, scrollHeight } = feed;
            const clientHeight = Math.max(feed.clientHeight, followedHeight);
            if (hasRowsBelow()) return;
            if (distanceFromEnd({ scrollTop, scrollHeight, clientHeight }) > NEAR_END_DISTANCE)
              return;
            setPinned(true);
            updateJumpButton(feed);
          },
        });
        return scrollAnchor.stop;
      });

      const handleScroll = () => {
        const { scrollTop, scrollHeight, clientHeight } = feed;
        const [isActive, isHolding] = [intent.isActive(), intent.isHolding()];
        const next = nextScrollPin(pin, scrollTop, scrollHeight, clientHeight, isActive, isHolding);
        setPin(next.state);
        // The thread has newer messages that are not rendered, so this is not its real end.
        if (hasRowsBelow()) setPinned(false);
        else if (next.pull && !scrollAnchor?.restorePosition()) {
          cancelAnimationFrame(frame);
          frame = requestAnimationFrame(scrollToEnd);
        }
        if (!pin.isPinned) lastEnd = Number.POSITIVE_INFINITY;
        savePosition(feed);
        updateJumpButton(feed);
        onScroll();
      };

      const observer = new ResizeObserver(handleResize);
      observer.observe(column);
      observer.observe(feed);
      feed.addEventListener('scroll', handleScroll, { passive: true });
      const stopGestures = listenToScrollGestures(feed, intent, handleLeaveEnd);
      return () => {
        observer.disconnect();
        feed.removeEventListener('scroll', handleScroll);
        stopGestures();
        stopScrollAnchor();
        cancelAnimationFrame(frame);
        clearTimeout(timer);
      };
    },

    keepPressedInPlace(watch) {
      press = ref.current ? watch(ref.current, handleResize) : undefined;
      return () => press?.stop();
    },
  };
}
