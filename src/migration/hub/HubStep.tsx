import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { useBack } from '../../shell/kit/useBack';
import { useInheritFocus } from '../../shell/kit/useInheritFocus';

const stepNumbers = [1, 2, 3];

interface HubStepProps {
  /** Undefined for the result page, which is not a numbered step. */
  number?: number;
  /**
   * Returns to the previous step. The Back button of the browser or the phone calls it too.
   * Without this function, that button closes the whole window.
   */
  onBack?: (() => void) | undefined;
  children: ReactNode;
}

/** One step of the import. It starts scrolled to the top and takes over the keyboard focus. */
export function HubStep({ number, onBack, children }: HubStepProps) {
  const { t } = useI18n();
  useBack(onBack ?? null);
  const part = useRef<HTMLDivElement>(null);
  useInheritFocus(part);
  useLayoutEffect(() => {
    const scroller = part.current?.parentElement?.parentElement;
    if (scroller) scroller.scrollTop = 0;
  }, []);
  return (
    <div ref={part} className="seq82-step" tabIndex={-1}>
      {number && (
        <div className="seq82-steps">
          <span className="seq82-steps__dots" aria-hidden="true">
            {stepNumbers.map((one) => (
              <i key={one} className={one <= number ? 'is-on' : undefined} />
            ))}
          </span>
          {t('mig.step', { value0: number })}
        </div>
      )}
      {children}
    </div>
  );
}
