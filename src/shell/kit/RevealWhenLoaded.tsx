import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { hasPendingReads } from '../../engine/client/engineFetch';
import { useI18n } from '../../i18n/I18nProvider';
import { Skeleton } from './Skeleton';
import './RevealWhenLoaded.css';

const loadingIndicators = '.skeleton, .spinner';
const CHECK_INTERVAL_MS = 50;
/**
 * The content appears this long after its last change of size, in ms, even if some parts are
 * still loading.
 */
const MAX_WAIT_MS = 1500;

/**
 * Shows its content once all parts of it have loaded. If they appeared one by one, each would
 * move the parts below it away from the user's finger.
 */
export function RevealWhenLoaded({
  className = '',
  children,
}: {
  className?: string;
  children: ReactNode;
}) {
  const { t } = useI18n();
  const content = useRef<HTMLDivElement>(null);
  const [isVisible, setIsVisible] = useState(false);

  useLayoutEffect(() => {
    const element = content.current;
    if (!element || typeof ResizeObserver === 'undefined') return setIsVisible(true);
    let checkTimer = 0;
    let maxWaitTimer = 0;
    const stop = () => {
      sizes.disconnect();
      clearTimeout(checkTimer);
      clearTimeout(maxWaitTimer);
    };
    const show = () => {
      stop();
      setIsVisible(true);
    };
    // Checks twice, because loaded data renders a moment after it has arrived.
    let wasIdle = false;
    const check = () => {
      const isIdle = !hasPendingReads() && !element.querySelector(loadingIndicators);
      if (isIdle && wasIdle) return show();
      wasIdle = isIdle;
      checkTimer = window.setTimeout(check, CHECK_INTERVAL_MS);
    };
    const sizes = new ResizeObserver(() => {
      clearTimeout(checkTimer);
      clearTimeout(maxWaitTimer);
      wasIdle = false;
      checkTimer = window.setTimeout(check, CHECK_INTERVAL_MS);
      maxWaitTimer = window.setTimeout(show, MAX_WAIT_MS);
    });
    sizes.observe(element);
    return stop;
  }, []);

  return (
    <div className="at-once">
      <div ref={content} className={isVisible ? className : `${className} is-coming`}>
        {children}
      </div>
      {!isVisible && <Skeleton label={t('Загружаем…')} lines={4} />}
    </div>
  );
}
