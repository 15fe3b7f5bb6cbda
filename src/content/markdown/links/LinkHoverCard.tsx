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

const LinkCard = lazyNamed(() => import('./LinkCard'), 'LinkCard');

const openDelay = 300;
const closeDelay = 150;
const pressDelay = 500;
const pressTolerance = 10;

interface Touch {
  x: number;
  y: number;
  hasOpened: boolean;
}

interface LinkHoverCardProps {
  /** An address that `safeLinkUrl` let through. */
  href: string;
  className: string;
  children?: ReactNode;
}

/** A link that shows where it leads when the mouse rests on it or a finger stays on it. */
export function LinkHoverCard({ href, className, children }: LinkHoverCardProps) {
  const link = useRef<HTMLAnchorElement>(null);
  const touch = useRef<Touch | null>(null);
  const hoverTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const pressTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const [isOpen, setOpen] = useState(false);

  useEffect(
    () => () => {
      clearTimeout(hoverTimer.current);
      clearTimeout(pressTimer.current);
    },
    [],
  );

  // Opening and closing take each other's place: only the last movement of the mouse counts.
  const openOrCloseLater = (isWanted: boolean, delay: number) => {
    clearTimeout(hoverTimer.current);
    hoverTimer.current = setTimeout(() => setOpen(isWanted), delay);
  };
  const closeLater = () => openOrCloseLater(false, closeDelay);
  const close = () => {
    clearTimeout(hoverTimer.current);
    setOpen(false);
  };

  const openByPress = () => {
    clearTimeout(pressTimer.current);
    if (!touch.current || touch.current.hasOpened) return;
    touch.current.hasOpened = true;
    setOpen(true);
    navigator.vibrate?.(8);
  };
  const startPress = (event: PointerEvent) => {
    clearTimeout(pressTimer.current);
    touch.current = null;
    if (event.pointerType !== 'touch') return;
    touch.current = { x: event.clientX, y: event.clientY, hasOpened: false };
    pressTimer.current = setTimeout(openByPress, pressDelay);
  };
  const movePress = ({ clientX, clientY }: PointerEvent) => {
    const started = touch.current;
    if (!started || Math.hypot(clientX - started.x, clientY - started.y) <= pressTolerance) return;
    clearTimeout(pressTimer.current);
    if (!started.hasOpened) touch.current = null;
  };
  const endPress = () => clearTimeout(pressTimer.current);

  const follow = (event: MouseEvent) => {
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
          if (event.pointerType === 'mouse') openOrCloseLater(true, openDelay);
        }}
        onPointerLeave={(event) => {
          if (event.pointerType === 'mouse') closeLater();
        }}
        onPointerDown={startPress}
        onPointerMove={movePress}
        onPointerUp={endPress}
        onPointerCancel={endPress}
        onClick={follow}
        onContextMenu={(event) => {
          if (!touch.current) return;
          // Android asks for its own menu a moment before the time of a long press is over.
          event.preventDefault();
          openByPress();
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
            onLeave={closeLater}
            onClose={close}
          />
        </Suspense>
      )}
    </>
  );
}
