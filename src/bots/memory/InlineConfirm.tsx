import { type ComponentProps, type KeyboardEvent, useLayoutEffect, useRef } from 'react';
import { Button, type ButtonProps } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';

interface InlineConfirmProps extends ComponentProps<'div'> {
  /** A short version of the question for screen readers. */
  label: string;
  question: string;
  note?: string;
  cancelLabel: string;
  confirmButton: ButtonProps;
  isRunning: boolean;
  onCancel: () => void;
}

/** Asks for a confirmation inside the row that the action changes. */
export function InlineConfirm({
  label,
  question,
  note,
  cancelLabel,
  confirmButton,
  isRunning,
  onCancel,
  ...rest
}: InlineConfirmProps) {
  const container = useRef<HTMLDivElement>(null);
  const isDanger = confirmButton.variant === 'danger';
  useLayoutEffect(() => {
    const element = container.current;
    const opener = document.activeElement;
    // Focuses the cancel button for dangerous actions, so that Enter cannot confirm them by
    // accident.
    const [cancelElement, confirmElement] = element?.querySelectorAll('button') ?? [];
    (isDanger ? cancelElement : confirmElement)?.focus();
    element?.scrollIntoView?.({ block: 'nearest' });
    return () => {
      const hasFocus = element?.contains(document.activeElement);
      if (hasFocus && opener instanceof HTMLElement) opener.focus();
    };
  }, [isDanger]);
  // Escape closes only the confirmation, not the surrounding dialog.
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    event.stopPropagation();
    if (!isRunning) onCancel();
  };
  return (
    <div
      {...rest}
      ref={container}
      className="undo590-confirm"
      role="alertdialog"
      aria-label={label}
      onKeyDown={onKeyDown}
    >
      <p>{question}</p>
      {note && <p className="mem590-quiet">{note}</p>}
      <div className="mem590-actions">
        <Button size="sm" variant="ghost" disabled={isRunning} onClick={onCancel}>
          {cancelLabel}
        </Button>
        <Button size="sm" {...confirmButton} disabled={isRunning}>
          {isRunning && <Spinner />}
          {confirmButton.children}
        </Button>
      </div>
    </div>
  );
}
