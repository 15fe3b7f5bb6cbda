import { Check, CircleAlert, X } from 'lucide-react';
import { useLayoutEffect, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../kit/Button';
import { showInTopLayer } from '../kit/showInTopLayer';
import { getNoticeTone, getNoticeTop } from './noticeTone';
import './AppToast.css';

/** The heading of the chat or room. */
const findHeading = () => document.querySelector('.chat-heading--floating, .r20a-head');

const GAP = 8;

interface AppToastProps {
  notice: string;
  action?: { label: string; run: () => void };
  onClose: () => void;
}

/**
 * The one-line notice of the workspace. It closes by no timer, see `closeReadNotices()`. A second one
 * appears below the first.
 */
export function AppToast({ notice, action, onClose }: AppToastProps) {
  const { t } = useI18n();
  const toast = useRef<HTMLDivElement>(null);
  const earlier = useRef<HTMLElement[]>([]);
  const [top, setTop] = useState<number | null>(null);
  const [marginTop, setMarginTop] = useState(0);
  // A notice that offers something can contain any words, such as those of a reminder.
  const isError = !action && getNoticeTone(notice) === 'error';

  useLayoutEffect(() => {
    const notices = document.querySelectorAll<HTMLElement>('[data-app-toast]');
    earlier.current = [...notices].filter((one) => one !== toast.current);
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each new notice needs its own position
  useLayoutEffect(() => {
    const place = () => {
      setTop(getNoticeTop(findHeading(), window.innerHeight));
      const heights = earlier.current.map(({ offsetHeight: height }) => height && height + GAP);
      setMarginTop(heights.reduce((sum, height) => sum + height, 0));
    };
    place();
    // Each new notice appears above dialogs that have opened since the last one.
    if (toast.current) showInTopLayer(toast.current);
    window.addEventListener('resize', place);
    // The notice is placed below the heading of the chat and its tabs. The heading disappears
    // together with the chat, and the feed becomes lower when the tabs appear.
    const sizes = new ResizeObserver(place);
    const chat = findHeading()?.parentElement;
    for (const element of [chat, chat?.querySelector('.chat-feed'), ...earlier.current])
      if (element) sizes.observe(element);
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
      style={{ marginTop, ...(top !== null && { top }) }}
      // A click on the notice must not close an open menu beside it.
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
