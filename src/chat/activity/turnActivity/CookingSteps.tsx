/*
 * Shows how many steps a turn has taken as a button that opens a popover with the step list.
 * CookingSteps starts the preloading and mounts StepsButton once there is at least one step;
 * StepsButton holds the open state and derives the label from the steps and `busy`.
 */
import { ChevronRight, SquareTerminal } from 'lucide-react';
import { useEffect, useId, useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import type { ToolStep } from '../../../shell/engineState/types';
import { preventFocusLoss } from '../../../shell/kit/preventFocusLoss';
import { StepList } from './StepList';
import '../activity.css';
import './turns.css';

export interface CookingStepsProps {
  steps: ToolStep[];
  busy: boolean;
  /**
   * Without this callback the popover has no link to the full activity.
   */
  onOpenActivity?: () => void;
}

/**
 * English needs a singular, so 1 gives "1 step" and 2 gives "2 steps". The Russian wording puts
 * the number after a colon and needs no plural forms.
 */
function countLabel(count: number, isWorking: boolean, isRussian: boolean): string {
  if (isRussian) return `${isWorking ? 'Выполняю…' : 'Шагов:'} ${count}`;
  return isWorking ? `Cooking… ${count}` : `${count} step${count === 1 ? '' : 's'}`;
}

function StepsButton({ steps, busy, onOpenActivity }: CookingStepsProps) {
  const { t, language } = useI18n();
  const [isOpen, setIsOpen] = useState(false);
  const popoverId = useId();
  // A step that is still running keeps the button in its working state even when `busy` is already
  // false.
  const isWorking = busy || steps.some(({ status }) => status === 'running');
  const label = countLabel(steps.length, isWorking, language === 'ru');
  return (
    <div className="cooking-r17f" data-cooking-r17f={isWorking ? 'working' : 'done'}>
      <button
        type="button"
        className="agent-chip"
        data-cooking-r17f-btn
        aria-label={label}
        aria-expanded={isOpen}
        aria-controls={popoverId}
        onMouseDown={preventFocusLoss}
        onClick={() => setIsOpen(!isOpen)}
      >
        <SquareTerminal aria-hidden="true" />
        {label}
      </button>
      {isOpen && (
        <div
          id={popoverId}
          className="cooking-r17f__pop"
          role="dialog"
          aria-label={t('Шаги ответа')}
          data-cooking-r17f-pop
        >
          <StepList steps={steps} />
          {onOpenActivity && (
            <button
              type="button"
              className="cooking-r17f__all"
              onClick={() => {
                // Closes the popover first, so that it does not stay open once the activity panel
                // has been requested.
                setIsOpen(false);
                onOpenActivity();
              }}
            >
              {t('Открыть всю активность')}
              <ChevronRight aria-hidden="true" />
            </button>
          )}
        </div>
      )}
    </div>
  );
}

/** Preloads the views that appear as soon as a turn begins. */
const preloadedViews = [
  () => import('./ThinkingIndicator'),
  () => import('../../tools/messages/ReasoningBlock'),
];

/** The step count of the thread's latest turn. */
export function CookingSteps(props: CookingStepsProps) {
  // The effect lives here and not in StepsButton, so the preloading also runs while there are no
  // steps yet. The empty dependency list limits it to the mount.
  useEffect(() => {
    // Preloading is optional, so a failed import is ignored here instead of becoming an unhandled
    // rejection.
    for (const load of preloadedViews) load().catch(() => {});
  }, []);
  return props.steps.length > 0 ? <StepsButton {...props} /> : null;
}
