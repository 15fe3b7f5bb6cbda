import { Check, CircleAlert, X } from 'lucide-react';
import { type CSSProperties, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../kit/Button';
import { findQuietPlace, watchGround } from '../kit/quietPlace';
import { riseToTop } from '../kit/riseToTop';
import { toastBottom, toastTone, toastTop } from './toastTone';
import './AppToast.css';

const successStaysFor = 5000;

interface AppToastProps {
  notice: string;
  action?: { label: string; run: () => void };
  onClose: () => void;
}

/** The window or sheet that covers the page. */
const findFront = () => [...document.querySelectorAll('dialog[open], [aria-modal="true"]')].at(-1);

function findPlace(toast: HTMLElement | null): CSSProperties | undefined {
  const quiet = toast && findQuietPlace(toast);
  if (quiet !== null) return { top: quiet, bottom: 'auto', margin: 0 };
  const front = findFront();
  if (!front) {
    const heading = document.querySelector('.chat-heading--floating');
    const top = toastTop(heading, window.innerHeight);
    if (!heading || top === null) return undefined;
    const { marginBottom } = getComputedStyle(heading);
    return { top, bottom: 'auto', '--under-heading': marginBottom } as CSSProperties;
  }
  const footer = [...front.querySelectorAll('footer')].at(-1);
  return { bottom: toastBottom(footer, toast?.offsetHeight ?? 0, window.innerHeight) };
}

/**
 * The workspace's one-line notice. That something went well leaves by itself, unless somebody just
 * reads it; a failure or an offer stays until it is closed or replaced.
 */
export function AppToast({ notice, action, onClose }: AppToastProps) {
  const { t } = useI18n();
  const toast = useRef<HTMLDivElement>(null);
  const [style, setStyle] = useState<CSSProperties>();
  const isError = toastTone(notice) === 'error';

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new notice may meet another heading
  useLayoutEffect(() => {
    const place = () => setStyle(findPlace(toast.current));
    place();
    // Each notice can be read, also over a window that has opened since the last one.
    if (toast.current) riseToTop(toast.current);
    window.addEventListener('resize', place);
    // The first tabs above the chat move its heading, and a window may close.
    const sizes = new ResizeObserver(place);
    const chat = document.querySelector('.chat-heading--floating')?.parentElement;
    for (const part of [chat, findFront()]) if (part) sizes.observe(part);
    const leaveGround = toast.current && watchGround(toast.current, place);
    return () => {
      leaveGround?.();
      window.removeEventListener('resize', place);
      sizes.disconnect();
    };
  }, [notice]);

  const leaves = !isError && !action;
  const close = useRef(onClose);
  useLayoutEffect(() => {
    close.current = onClose;
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each notice has its own time
  useEffect(() => {
    if (!leaves) return;
    const timer = setInterval(() => {
      if (!toast.current?.matches(':hover, :focus-within')) close.current();
    }, successStaysFor);
    return () => clearInterval(timer);
  }, [leaves, notice]);

  return (
    <div
      ref={toast}
      className={`app-toast app-toast--825${isError ? ' app-toast--error' : ''}`}
      role={isError ? 'alert' : 'status'}
      aria-live={isError ? 'assertive' : 'polite'}
      data-app-toast=""
      data-toast-tone={isError ? 'error' : 'success'}
      style={style}
      // A choice that is open beside it stays open. Closed, it would give the notice its usual place
      // back, away from under the press.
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
