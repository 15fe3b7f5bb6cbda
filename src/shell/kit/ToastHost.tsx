import { useEffect, useRef, useState } from 'react';
import { hear, tell } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { useQuietPlace } from './useQuietPlace';
import './ToastHost.css';

export interface ToastRequest {
  id: number;
  text: string;
  undo?: () => void;
}

let lastId = 0;

/** Says in a line what was done, with a way to take it back where there is one. */
export function showToast(text: string, undo?: () => void): void {
  lastId += 1;
  tell('tolva:r20a-toast', { id: lastId, text, ...(undo && { undo }) });
}

/** Shows the latest `tolva:r20a-toast`. Mounted once. */
export function ToastHost() {
  const { t } = useI18n();
  const [toast, setToast] = useState<ToastRequest | null>(null);

  useEffect(() => hear('tolva:r20a-toast', (detail) => setToast(detail as ToastRequest)), []);

  useEffect(() => {
    if (!toast) return;
    const timer = window.setTimeout(() => setToast(null), toast.undo ? 6000 : 3200);
    return () => window.clearTimeout(timer);
  }, [toast]);

  const element = useRef<HTMLDivElement>(null);
  const style = useQuietPlace(element, toast);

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
