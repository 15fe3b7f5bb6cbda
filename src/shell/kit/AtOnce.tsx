import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { isReading } from '../../engine/client/engineFetch';
import { useI18n } from '../../i18n/I18nProvider';
import { Skeleton } from './Skeleton';
import './AtOnce.css';

const coming = '.skeleton, .spinner';
const QUIET_MS = 50;
/** What takes so much longer than the part before it joins later. */
const LONGEST_MS = 1500;

/**
 * Shows a page when all of its parts are there. One by one, each would push those below it away from
 * under the finger.
 */
export function AtOnce({ className = '', children }: { className?: string; children: ReactNode }) {
  const { t } = useI18n();
  const part = useRef<HTMLDivElement>(null);
  const [isThere, setIsThere] = useState(false);

  useLayoutEffect(() => {
    const element = part.current;
    if (!element || typeof ResizeObserver === 'undefined') return setIsThere(true);
    let quiet = 0;
    let longest = 0;
    const end = () => {
      sizes.disconnect();
      clearTimeout(quiet);
      clearTimeout(longest);
    };
    const show = () => {
      end();
      setIsThere(true);
    };
    // Seen twice, because an answer is drawn a moment after it has come.
    let wasQuiet = false;
    const look = () => {
      const isQuiet = !isReading() && !element.querySelector(coming);
      if (isQuiet && wasQuiet) return show();
      wasQuiet = isQuiet;
      quiet = window.setTimeout(look, QUIET_MS);
    };
    const sizes = new ResizeObserver(() => {
      clearTimeout(quiet);
      clearTimeout(longest);
      wasQuiet = false;
      quiet = window.setTimeout(look, QUIET_MS);
      longest = window.setTimeout(show, LONGEST_MS);
    });
    sizes.observe(element);
    return end;
  }, []);

  return (
    <div className="at-once">
      <div ref={part} className={isThere ? className : `${className} is-coming`}>
        {children}
      </div>
      {!isThere && <Skeleton label={t('Загружаем…')} lines={4} />}
    </div>
  );
}
