/*
 * Renders an external link and decides when its card is shown. Mouse hovering goes through a
 * delayed timer that the link and the card share, so moving from one to the other keeps the card
 * open. Touch goes through a separate press timer, and a ref remembers the press until the click
 * that follows it. That click either follows the link and closes the card or, after a long press,
 * is suppressed.
 */
import {
  type MouseEvent,
  type PointerEvent,
  type ReactNode,
  Suspense,
  useEffect,
  useRef,
  useState,
} from 'react';
import { lazyNamed } from '../../../shell/kit/lazyNamed';

/**
 * Loaded when a card is first shown; until then the Suspense boundary below draws nothing.
 */
const LinkCard = lazyNamed(() => import('./LinkCard'), 'LinkCard');

const openDelay = 300;
const closeDelay = 150;
const longPressDelay = 500;
const pressTolerance = 10;

interface TouchState {
  x: number;
  y: number;
  /**
   * Set once the long press has shown the card, so that the click which follows can be told from a
   * tap.
   */
  hasOpened: boolean;
}

interface LinkHoverCardProps {
  /** A URL that `safeLinkUrl` has returned. */
  href: string;
  className: string;
  children?: ReactNode;
}

/** A link that shows a card with its URL on hover or on a long press. */
export function LinkHoverCard({ href, className, children }: LinkHoverCardProps) {
  const link = useRef<HTMLAnchorElement>(null);
  // Null when the last press came from a mouse, moved too far or was already used up by a click.
  const touch = useRef<TouchState | null>(null);
  const hoverTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const pressTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const [isOpen, setOpen] = useState(false);

  // Keeps timers from firing after the link has been removed.
  useEffect(
    () => () => {
      clearTimeout(hoverTimer.current);
      clearTimeout(pressTimer.current);
    },
    [],
  );

  // Opening and closing share one timer, so that the last pointer movement decides.
  const scheduleOpen = (isWanted: boolean, delay: number) => {
    clearTimeout(hoverTimer.current);
    hoverTimer.current = setTimeout(() => setOpen(isWanted), delay);
  };
  const scheduleClose = () => scheduleOpen(false, closeDelay);
  const close = () => {
    // Without this, a pending hover timer could reopen the card right after a click closed it.
    clearTimeout(hoverTimer.current);
    setOpen(false);
  };

  const openByLongPress = () => {
    clearTimeout(pressTimer.current);
    // Both the timer and the context menu event lead here. Whichever comes second finds hasOpened
    // set and does nothing.
    if (!touch.current || touch.current.hasOpened) return;
    touch.current.hasOpened = true;
    setOpen(true);
    navigator.vibrate?.(8);
  };
  const startPress = (event: PointerEvent) => {
    clearTimeout(pressTimer.current);
    // Cleared for mouse presses too, so that an old touch does not affect a later click or context
    // menu.
    touch.current = null;
    if (event.pointerType !== 'touch') return;
    touch.current = { x: event.clientX, y: event.clientY, hasOpened: false };
    pressTimer.current = setTimeout(openByLongPress, longPressDelay);
  };
  const movePress = ({ clientX, clientY }: PointerEvent) => {
    const started = touch.current;
    // Measured from where the press began: moving by 6 and 8 gives exactly 10 and still counts as
    // holding.
    if (!started || Math.hypot(clientX - started.x, clientY - started.y) <= pressTolerance) return;
    clearTimeout(pressTimer.current);
    // Once the card is open, the state must survive further movement, or the coming click would
    // follow the link.
    if (!started.hasOpened) touch.current = null;
  };
  // Stops only the timer. The touch state stays, because the click arrives after the finger is
  // lifted and reads it.
  const endPress = () => clearTimeout(pressTimer.current);

  const handleClick = (event: MouseEvent) => {
    const hasOpened = touch.current?.hasOpened;
    touch.current = null;
    if (hasOpened) event.preventDefault();
    else close();
  };

  return (
    <>
      <a
        ref={link}
        href={href}
        target="_blank"
        rel="noopener noreferrer"
        className={className}
        data-message-link-seq58
        data-link-hover-seq59
        onPointerEnter={(event) => {
          // Touch fires enter and leave events as well; without this check a tap would also start
          // the hover timer.
          if (event.pointerType === 'mouse') scheduleOpen(true, openDelay);
        }}
        onPointerLeave={(event) => {
          if (event.pointerType === 'mouse') scheduleClose();
        }}
        onPointerDown={startPress}
        onPointerMove={movePress}
        onPointerUp={endPress}
        onPointerCancel={endPress}
        onClick={handleClick}
        onContextMenu={(event) => {
          // With no touch remembered, as on a right click, the browser's menu opens as usual.
          if (!touch.current) return;
          // Android fires this event slightly before the long press delay has passed, so it opens
          // the card too.
          event.preventDefault();
          openByLongPress();
        }}
      >
        {children}
      </a>
      {isOpen && (
        <Suspense fallback={null}>
          <LinkCard
            href={href}
            link={link}
            onEnter={() => clearTimeout(hoverTimer.current)}
            onLeave={scheduleClose}
            onClose={close}
          />
        </Suspense>
      )}
    </>
  );
}
