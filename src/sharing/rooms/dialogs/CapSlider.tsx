/*
 * Lets the user pick a spending cap from 5 to 500 in steps of 5, with the formatted amount shown
 * beside the slider.
 */
import { useId } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { formatRoomUsd } from '../roomRules';
import './CapSlider.css';

interface CapSliderProps {
  value: number;
  onChange: (usd: number) => void;
}

/**
 * The parent holds the value: a move only reports the new number, and the slider follows once the
 * prop changes.
 */
export function CapSlider({ value, onChange }: CapSliderProps) {
  const { t } = useI18n();
  // Ties the label, output and note to the input, and differs for each slider on a page.
  const id = useId();
  return (
    <div className="r20a-cap">
      <label htmlFor={id}>{t('r20a.cap')}</label>
      <output htmlFor={id}>{formatRoomUsd(value)}</output>
      <input
        id={id}
        type="range"
        min={5}
        max={500}
        step={5}
        value={value}
        aria-valuetext={formatRoomUsd(value)}
        aria-describedby={`${id}-note`}
        data-r20a-cap=""
        onChange={(event) => onChange(event.target.valueAsNumber)}
      />
      <p id={`${id}-note`} className="r20a-note">
        {t('r20a.cap_sub')}
      </p>
    </div>
  );
}
