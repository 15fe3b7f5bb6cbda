import { Check } from 'lucide-react';
import { type CSSProperties, type ReactNode, useId } from 'react';
import type { BotAppearance } from '../../../engine/botAppearance';
import { useI18n } from '../../../i18n/I18nProvider';
import { LumiEye } from '../LumiEye';
import { eyeFamilies, isEyeFamilyId } from '../model/families';
import './EyeAppearancePicker.css';

const shapes = [
  'Орбита',
  'Гало',
  'Затмение',
  'Пульс',
  'Туманность',
  'Аура',
  'Горизонт',
  'Зенит',
  'Поток',
  'Нова',
  'Эхо',
  'Свет',
];

interface EyeAppearancePickerProps {
  seed: string;
  value: BotAppearance;
  onChange: (value: BotAppearance) => void;
  /** Further fields of the form, between the preview and the choices. */
  children?: ReactNode;
}

export function EyeAppearancePicker({ seed, value, onChange, children }: EyeAppearancePickerProps) {
  const { t } = useI18n();
  const id = useId();
  const { family, variant } = value;
  const { glow, name } = eyeFamilies[isEyeFamilyId(family) ? family : 'gold'];
  const shape = shapes[variant % shapes.length];
  const eyeSeed = seed || 'tolva-appearance';
  const chosen = (isChosen: boolean) => (isChosen ? 'is-selected' : undefined);

  return (
    <div className="lumi-appearance">
      <div
        className="lumi-appearance__preview"
        style={{ '--lumi-picker-glow': glow } as CSSProperties}
      >
        <span className="lumi-appearance__halo" />
        <LumiEye
          seed={eyeSeed}
          size={112}
          family={family}
          variant={variant}
          interactive
          title={t('Живой портрет Tolva')}
        />
        <strong>
          {t(name)} · {shape && t(shape)}
        </strong>
        <small>{t('Наведите курсор, и Tolva проследит за ним')}</small>
      </div>
      {children}
      <fieldset aria-labelledby={`${id}-shape`}>
        <h3 id={`${id}-shape`}>{t('Форма Tolva')}</h3>
        <div className="lumi-appearance__shapes">
          {shapes.map((choice, number) => (
            <button
              key={choice}
              type="button"
              className={chosen(number === variant)}
              aria-pressed={number === variant}
              title={t(choice)}
              onClick={() => onChange({ ...value, variant: number })}
            >
              <LumiEye seed={eyeSeed} size={48} family={family} variant={number} />
              <span className="visually-hidden">{t(choice)}</span>
            </button>
          ))}
        </div>
      </fieldset>
      <fieldset aria-labelledby={`${id}-color`}>
        <h3 id={`${id}-color`}>{t('Цвет Tolva')}</h3>
        <div className="lumi-appearance__colors">
          {Object.values(eyeFamilies).map((color) => (
            <button
              key={color.id}
              type="button"
              className={chosen(color.id === family)}
              aria-pressed={color.id === family}
              aria-label={t(color.name)}
              title={t(color.name)}
              style={{ '--swatch-hi': color.hi, '--swatch': color.mid } as CSSProperties}
              onClick={() => onChange({ ...value, family: color.id })}
            >
              {color.id === family && <Check size={14} aria-hidden="true" />}
            </button>
          ))}
        </div>
      </fieldset>
    </div>
  );
}
