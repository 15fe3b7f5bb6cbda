/*
 * Carries messages from `showToast` to the mounted host through a page event, so the caller needs
 * no reference to the component. The host holds one request in its state: a new one replaces it at
 * once, without a queue. A change of that request restarts the timer and raises the new element to
 * the top layer.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { emitPageEvent, onPageEvent } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { showInTopLayer } from './showInTopLayer';
import { useToastPosition } from './useToastPosition';
import './ToastHost.css';

export interface ToastRequest {
  id: number;
  text: string;
  undo?: () => void;
}

/**
 * Gives each request from `showToast` a new React key, so even a repeated text gets a fresh
 * element.
 */
let lastId = 0;

/** Shows a short message about a finished action, with an Undo button if there is an `undo`. */
export function showToast(text: string, undo?: () => void): void {
  lastId += 1;
  emitPageEvent('tolva:r20a-toast', { id: lastId, text, ...(undo && { undo }) });
}

/** Shows the latest toast. It is mounted once. */
export function ToastHost() {
  const { t } = useI18n();
  const [toast, setToast] = useState<ToastRequest | null>(null);

  useEffect(
    () => onPageEvent('tolva:r20a-toast', (detail) => setToast(detail as ToastRequest)),
    [],
  );

  // The cleanup stops the previous timer before a new toast starts its own. A toast with `undo`
  // stays longer, which leaves time to press the button.
  useEffect(() => {
    if (!toast) return;
    const timer = window.setTimeout(() => setToast(null), toast.undo ? 6000 : 3200);
    return () => window.clearTimeout(timer);
  }, [toast]);

  const element = useRef<HTMLDivElement>(null);
  // Otherwise an open dialog would cover the toast.
  useLayoutEffect(() => {
    if (toast && element.current) showInTopLayer(element.current);
  }, [toast]);
  const style = useToastPosition(element, toast);

  // Hooks must run in the same order on every render, so this return comes after all of them.
  if (!toast) return null;
  const { undo } = toast;
  return (
    <div
      ref={element}
      style={style}
      key={toast.id}
      className="r20a-toast"
      role="status"
      aria-live="polite"
      data-r20a-toast=""
    >
      <span>{toast.text}</span>
      {undo && (
        <button
          type="button"
          data-r20a-toast-undo=""
          onClick={() => {
            // Comes first, so the toast goes away even if `undo` throws.
            setToast(null);
            undo();
          }}
        >
          {t('r20a.undo')}
        </button>
      )}
    </div>
  );
}
