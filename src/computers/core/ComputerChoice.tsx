/*
 * Renders a labelled radio group for picking one of several computers. The component keeps no
 * choice itself: the chosen id comes in as a prop and a new one is reported through onChoose, so
 * the parent has to store it. useId ties the visible text to the group as its label.
 */
import { useId } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { RadioGroup } from '../../shell/kit/RadioGroup';
import { type ComputerRecord, computerRowTitle } from './records';

interface ComputerChoiceProps {
  computers: ComputerRecord[];
  chosen: string | undefined;
  isBusy: boolean;
  onChoose: (id: string) => void;
}

/** With several computers in one place, the user says which one it is. */
export function ComputerChoice({ computers, chosen, isBusy, onChoose }: ComputerChoiceProps) {
  const { t } = useI18n();
  const id = useId();
  return (
    <div className="t21-actions">
      <span id={id} className="t21-hint">
        {t('Бот работает на:')}
      </span>
      <RadioGroup
        name="t21-chosen"
        labelledBy={id}
        options={computers.map((one) => ({ id: one.computerId, label: computerRowTitle(one) }))}
        value={chosen}
        disabled={isBusy}
        onChoose={onChoose}
      />
    </div>
  );
}
