/*
 * Renders a numbered list of steps and a hidden polite live region that tells screen readers the
 * current step number when it changes.
 */
import { Check } from 'lucide-react';
import { useI18n } from '../i18n/I18nProvider';
import './ProgressSteps.css';

interface ProgressStepsProps {
  /** The translation keys of the three step names. */
  steps: readonly string[];
  /**
   * Counted from 1. With 2, the first step gets a check mark, the second is marked as current and
   * the third shows its number.
   */
  current: 1 | 2 | 3;
  dataAttributes?: Record<`data-${string}`, string | number>;
}

/**
 * The step names also serve as React keys, so they must differ from each other.
 */
export function ProgressSteps({ steps, current, dataAttributes }: ProgressStepsProps) {
  const { t } = useI18n();
  return (
    <>
      <ol className="invite-steps" aria-label={t('r20e.steps_aria')} {...dataAttributes}>
        {steps.map((name, index) => {
          const number = index + 1;
          return (
            <li
              key={name}
              data-done={number < current || undefined}
              aria-current={number === current ? 'step' : undefined}
            >
              <span aria-hidden="true">{number < current ? <Check size={13} /> : number}</span>
              {t(name)}
            </li>
          );
        })}
      </ol>
      <p className="visually-hidden" aria-live="polite">
        {t('r20e.step_n', { value0: current })}
      </p>
    </>
  );
}
