/*
 * Asks a question in place and manages the keyboard focus around it. On mount the focus moves to
 * one of the two buttons, and on unmount it goes back to where it was.
 */
import { type ComponentProps, type KeyboardEvent, useLayoutEffect, useRef } from 'react';
import { Button, type ButtonProps } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';

interface AskFirstProps extends ComponentProps<'div'> {
  /** The question in short, for screen readers. */
  label: string;
  question: string;
  note?: string;
  no: string;
  /**
   * The variant 'danger' also decides which button gets the focus. Its disabled value is
   * overridden by isRunning.
   */
  yes: ButtonProps;
  isRunning: boolean;
  onNo: () => void;
}

/** A question in the row that it is about, before something is changed. */
export function AskFirst({
  label,
  question,
  note,
  no,
  yes,
  isRunning,
  onNo,
  ...rest
}: AskFirstProps) {
  const frame = useRef<HTMLDivElement>(null);
  const isDanger = yes.variant === 'danger';
  // A layout effect is cleaned up while the element is still in the page, so the cleanup can tell
  // whether the focus was inside.
  useLayoutEffect(() => {
    const element = frame.current;
    // Has to be read before the focus moves below.
    const opener = document.activeElement;
    // What destroys something is never one key away.
    const [first, last] = element?.querySelectorAll('button') ?? [];
    (isDanger ? first : last)?.focus();
    element?.scrollIntoView?.({ block: 'nearest' });
    return () => {
      // If the user has already moved on, the focus is left alone.
      const hasFocus = element?.contains(document.activeElement);
      if (hasFocus && opener instanceof HTMLElement) opener.focus();
    };
  }, [isDanger]);
  // The window around it stays open.
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    event.stopPropagation();
    // Escape is swallowed during a run, but does not cancel.
    if (!isRunning) onNo();
  };
  return (
    <div
      {...rest}
      ref={frame}
      className="undo590-confirm"
      role="alertdialog"
      aria-label={label}
      onKeyDown={onKeyDown}
    >
      <p>{question}</p>
      {note && <p className="mem590-quiet">{note}</p>}
      <div className="mem590-actions">
        <Button size="sm" variant="ghost" disabled={isRunning} onClick={onNo}>
          {no}
        </Button>
        <Button size="sm" {...yes} disabled={isRunning}>
          {isRunning && <Spinner />}
          {yes.children}
        </Button>
      </div>
    </div>
  );
}
