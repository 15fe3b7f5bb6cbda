/*
 * Draws the Fish Audio synthesis settings: model, temperature, top P, speed and MP3 bitrate. The
 * component keeps nothing itself; it shows the values of the shared form and reports each edit to
 * the parent.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { SelectField } from '../../shell/kit/SelectField';
import { NumberField } from '../formFields';
import { type ExtrasForm, FISH_MODELS } from './voiceExtras';

interface FishFieldsProps {
  form: ExtrasForm;
  /**
   * Each control reports one field under its form name, for example { speed } alone. The receiver
   * must keep the other fields as they are.
   */
  onChange: (fields: Partial<ExtrasForm>) => void;
}

/**
 * An empty model string means the default model. The bitrate is handled as the text '64' or '128',
 * because select values are strings.
 */
export function FishFields({ form, onChange }: FishFieldsProps) {
  const { t } = useI18n();
  return (
    <fieldset data-r19j-fish-synthesis="">
      <legend>{t('Fish Audio')}</legend>
      <div className="advanced-card__pair">
        <SelectField
          label={t('Модель')}
          value={form.fishModel}
          options={[['', t('По умолчанию')], ...FISH_MODELS.map((id) => [id, id] as const)]}
          onChange={(fishModel) => onChange({ fishModel })}
        />
        <NumberField
          isAmount
          label={t('Температура (0–1)')}
          {...{ min: 0, max: 1 }}
          value={form.temperature}
          onChange={(temperature) => onChange({ temperature })}
        />
        <NumberField
          isAmount
          label="Top P (0–1)"
          {...{ min: 0, max: 1 }}
          value={form.topP}
          onChange={(topP) => onChange({ topP })}
        />
        <NumberField
          isAmount
          label={t('Скорость (0.5–2)')}
          {...{ min: 0.5, max: 2 }}
          value={form.speed}
          onChange={(speed) => onChange({ speed })}
        />
        <SelectField
          label={t('Битрейт MP3')}
          value={form.mp3Bitrate}
          options={[
            ['64', t('64 кбит/с')],
            ['128', t('128 кбит/с')],
          ]}
          onChange={(mp3Bitrate) => onChange({ mp3Bitrate })}
        />
      </div>
    </fieldset>
  );
}
