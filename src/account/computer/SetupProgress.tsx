/*
 * Draws the wizard's progress as a numbered list and a bar, both derived from the same step, so
 * they cannot disagree. The bar fills by thirds: step 2 gives about 67%, step 3 gives 100%.
 */
import { Check } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';

interface SetupProgressProps {
  /**
   * Counts from 1 to 3, the same range that the progress bar announces.
   */
  step: number;
  /**
   * Already translated. The names double as React keys, so they must differ from each other.
   */
  names: string[];
}

export function SetupProgress({ step, names }: SetupProgressProps) {
  const { t } = useI18n();
  const label = t('Настройка компьютера');
  // At step 2, place 1 is done, place 2 is active and place 3 gets no class.
  const getStepClass = (place: number) =>
    place < step ? 'is-done' : place === step ? 'is-active' : '';
  return (
    <>
      <div className="computer-setup-468__intro">
        <span>{t('Около 30 секунд · без терминала и чатов с ИИ')}</span>
        <span>{t('Шаг {value0} из 3', { value0: step })}</span>
      </div>
      <ol className="computer-setup-468__steps" aria-label={label}>
        {names.map((name, index) => {
          // Array indexes start at 0, steps at 1.
          const place = index + 1;
          return (
            <li
              key={name}
              className={getStepClass(place)}
              aria-current={place === step ? 'step' : undefined}
            >
              <span aria-hidden="true">{place < step ? <Check /> : place}</span>
              {name}
            </li>
          );
        })}
      </ol>
      <div
        className="computer-setup-468__bar"
        role="progressbar"
        aria-label={label}
        aria-valuemin={1}
        aria-valuemax={3}
        aria-valuenow={step}
      >
        <span style={{ width: `${(step / 3) * 100}%` }} />
      </div>
    </>
  );
}
