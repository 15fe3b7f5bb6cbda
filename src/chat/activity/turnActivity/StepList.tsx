/*
 * Lists the last steps of a turn in their given order, followed by the number of earlier ones that
 * were left out. With no steps it shows a note that the bot is still thinking.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import type { ToolStep } from '../../../shell/engineState/types';
import { StatusIcon } from '../StatusIcon';
import { workingStepLabel } from '../toolText';

/**
 * Limits the height of the list; earlier steps are only counted.
 */
const maxVisible = 8;

/** The latest steps of a turn with readable labels. */
export function StepList({ steps }: { steps: ToolStep[] }) {
  const { t, language } = useI18n();
  if (steps.length === 0) {
    return <p className="step-list__none">{t('Шагов пока нет — бот обдумывает ответ.')}</p>;
  }
  // With 11 steps this is 3. With 8 or fewer it is zero or negative, and the note about earlier
  // steps is left out.
  const earlier = steps.length - maxVisible;
  return (
    <>
      <ol className="step-list">
        {steps.slice(-maxVisible).map((step) => (
          <li key={step.id} data-status={step.status}>
            <StatusIcon
              status={step.status}
              label={step.status === 'error' ? t('Ошибка') : undefined}
            />
            <span>{workingStepLabel(step, language)}</span>
          </li>
        ))}
      </ol>
      {earlier > 0 && <p className="step-list__more">{t('и ещё {value0}', { value0: earlier })}</p>}
    </>
  );
}
