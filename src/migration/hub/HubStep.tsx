import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { useBack } from '../../shell/kit/useBack';
import { useInheritFocus } from '../../shell/kit/useInheritFocus';

const numbers = [1, 2, 3];

interface HubStepProps {
  /** None for what is no step of the way. */
  number?: number;
  /** Leads to the step before, also from the browser or the phone. Without it they leave the window. */
  onBack?: (() => void) | undefined;
  children: ReactNode;
}

/** A step begins at its top and takes over the keyboard from the one before. */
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
            {numbers.map((one) => (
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
