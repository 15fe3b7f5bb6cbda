/*
 * Shows a large live preview of an eye above two groups of buttons, one for its shape and one for
 * its colour. The component keeps no choice of its own: a click passes a complete new look to
 * `onChange`, and the selection moves when the parent hands that look back as `value`. The preview
 * and the shape buttons share one seed and one family, so the small eyes differ from each other by
 * their variant alone.
 */
import { Check } from 'lucide-react';
import { type CSSProperties, type ReactNode, useId } from 'react';
import type { BotAppearance } from '../../../engine/botAppearance';
import { useI18n } from '../../../i18n/I18nProvider';
import { LumiEye } from '../LumiEye';
import { eyeFamilies, isEyeFamilyId } from '../model/eyeFamilies';
import './EyeAppearancePicker.css';

/**
 * The position in this list is the variant that gets saved, so moving a name gives it to another
 * shape. The names are also React keys and must stay unique.
 */
const shapeNames = [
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
  /**
   * Receives both halves of the look: the one that was clicked, and the other copied from `value`.
   */
  onChange: (value: BotAppearance) => void;
  /** Additional form fields between the preview and the shapes. */
  children?: ReactNode;
}

export function EyeAppearancePicker({ seed, value, onChange, children }: EyeAppearancePickerProps) {
  const { t } = useI18n();
  // Keeps the ids of the headings unique when several pickers are on a page, so each fieldset is
  // labelled by its own heading.
  const id = useId();
  const { family, variant } = value;
  // A family that is not in the table borrows the glow and the name of gold. The colour buttons
  // compare with the original value, so none of them is marked then.
  const { glow, name } = eyeFamilies[isEyeFamilyId(family) ? family : 'gold'];
  // Variants may exceed the list: 14 % 12 = 2 gives the third name. The shape buttons compare
  // without the remainder, so variant 14 selects none of them.
  const shape = shapeNames[variant % shapeNames.length];
  // A bot without a seed yet still gets a stable eye, the same at each render.
  const eyeSeed = seed || 'tolva-appearance';
  const getSelectedClass = (isChosen: boolean) => (isChosen ? 'is-selected' : undefined);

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
          {shapeNames.map((shapeName, index) => (
            <button
              key={shapeName}
              type="button"
              className={getSelectedClass(index === variant)}
              aria-pressed={index === variant}
              title={t(shapeName)}
              onClick={() => onChange({ ...value, variant: index })}
            >
              <LumiEye seed={eyeSeed} size={48} family={family} variant={index} />
              <span className="visually-hidden">{t(shapeName)}</span>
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
              className={getSelectedClass(color.id === family)}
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
