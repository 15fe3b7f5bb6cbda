import { Check, CircleAlert, X } from 'lucide-react';
import { useLayoutEffect, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../kit/Button';
import { riseToTop } from '../kit/riseToTop';
import { toastTone, toastTop } from './toastTone';
import './AppToast.css';

interface AppToastProps {
  notice: string;
  action?: { label: string; run: () => void };
  onClose: () => void;
}

/** The workspace's one-line notice. It stays until it is closed or replaced. */
export function AppToast({ notice, action, onClose }: AppToastProps) {
  const { t } = useI18n();
  const toast = useRef<HTMLDivElement>(null);
  const [top, setTop] = useState<number | null>(null);
  const isError = toastTone(notice) === 'error';

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new notice may meet another heading
  useLayoutEffect(() => {
    const place = () =>
      setTop(toastTop(document.querySelector('.chat-heading--floating'), window.innerHeight));
    place();
    // Each notice can be read, also over a window that has opened since the last one.
    if (toast.current) riseToTop(toast.current);
    window.addEventListener('resize', place);
    // Without its chat the heading is gone.
    const sizes = new ResizeObserver(place);
    const chat = document.querySelector('.chat-heading--floating')?.parentElement;
    if (chat) sizes.observe(chat);
    return () => {
      window.removeEventListener('resize', place);
      sizes.disconnect();
    };
  }, [notice]);

  return (
    <div
      ref={toast}
      className={`app-toast app-toast--825${isError ? ' app-toast--error' : ''}`}
      role={isError ? 'alert' : 'status'}
      aria-live={isError ? 'assertive' : 'polite'}
      data-app-toast=""
      data-toast-tone={isError ? 'error' : 'success'}
      style={top === null ? undefined : { top }}
      // A choice that is open beside it stays open.
      onPointerDown={(event) => event.stopPropagation()}
    >
      {isError ? <CircleAlert size={16} aria-hidden /> : <Check size={16} aria-hidden />}
      <span>{notice}</span>
      {action && (
        <Button variant="secondary" onClick={action.run}>
          {action.label}
        </Button>
      )}
      <button
        type="button"
        aria-label={t('Скрыть уведомление')}
        title={t('Скрыть уведомление')}
        onClick={() => onClose()}
      >
        <X size={14} aria-hidden />
      </button>
    </div>
  );
}
