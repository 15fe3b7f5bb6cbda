/*
 * Shows the steps of a turn as a section with a summary button and a list that opens while a step
 * runs and closes shortly after the last one ends. The status of the steps decides the icon, the
 * title and the styling, and a click can override whether the list is open. Without steps nothing
 * is mounted, so the open state begins anew when steps appear again.
 */
import { ChevronRight } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import type { ToolStep } from '../../shell/engineState/types';
import { StatusIcon } from './StatusIcon';
import { elapsedSeconds, toolStepperTitle } from './stepLabels';
import './activity.css';
import './toolViews.css';

export interface ToolStepperProps {
  steps: ToolStep[];
  busy: boolean;
}

/** Keeps the list open between two steps, when no tool runs for a moment. */
const CLOSE_DELAY_MS = 600;

/**
 * Keys for the translation function, one for each status that a step can have.
 */
const statusKeys = {
  running: 'Выполняется',
  success: 'Готово',
  error: 'Ошибка',
  cancelled: 'Отменено',
};

/**
 * The effect runs only when isRunning changes. A list that the user closes during a run therefore
 * stays closed until a later run begins, and one opened after the delay stays open.
 */
function useOpenWhile(isRunning: boolean) {
  const [isOpen, setIsOpen] = useState(isRunning);
  useEffect(() => {
    if (isRunning) {
      setIsOpen(true);
      return;
    }
    // If a step ends and the next starts 300 ms later, the cleanup cancels this timer and the list
    // never closes. If none starts, it closes after 600 ms.
    const timer = setTimeout(() => setIsOpen(false), CLOSE_DELAY_MS);
    return () => clearTimeout(timer);
  }, [isRunning]);
  return [isOpen, setIsOpen] as const;
}

function Stepper({ steps, busy }: ToolStepperProps) {
  const { t, language } = useI18n();
  const isRunning = steps.some(({ status }) => status === 'running');
  const hasFailed = steps.some(({ status }) => status === 'error');
  const [isOpen, setIsOpen] = useOpenWhile(isRunning);
  // The clock is read only when the steps change, so the number of seconds does not advance by
  // itself between updates.
  const elapsed = useMemo(() => elapsedSeconds(steps, Date.now()), [steps]);
  // A single failed step marks the whole run as failed, but only once nothing is running.
  const ended = hasFailed ? 'error' : 'done';
  const className = [
    'tool-stepper-471',
    isRunning ? 'is-running' : 'is-settled',
    hasFailed && 'has-error',
  ];
  return (
    <section
      className={className.filter(Boolean).join(' ')}
      data-stepper-state={isRunning ? 'running' : ended}
      aria-label={t('Шаги инструментов')}
    >
      <button
        type="button"
        className="tool-stepper-471__summary"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <StatusIcon status={isRunning ? 'running' : hasFailed ? 'error' : 'success'} />
        <span>{toolStepperTitle(isRunning ? 'working' : ended, steps.length, language)}</span>
        {(elapsed > 0 || busy) && (
          <small>{elapsed > 0 ? t('{value0} с', { value0: elapsed }) : t('Работает')}</small>
        )}
        <ChevronRight className="activity-chevron" aria-hidden="true" />
      </button>
      {isOpen && (
        <ol className="tool-stepper-471__list">
          {steps.map(({ id, title, status, detail }) => (
            <li key={id} data-status={status}>
              <StatusIcon status={status} />
              <div>
                <strong>{title}</strong>
                {detail && <span>{detail}</span>}
              </div>
              <small>{t(statusKeys[status])}</small>
            </li>
          ))}
        </ol>
      )}
    </section>
  );
}

/** All steps of the running turn in the engine's own wording, for debugging. */
export function ToolStepper(props: ToolStepperProps) {
  // The check sits outside Stepper because hooks may not follow an early return there.
  return props.steps.length > 0 ? <Stepper {...props} /> : null;
}
