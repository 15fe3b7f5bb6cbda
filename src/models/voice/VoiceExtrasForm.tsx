/*
 * Lets the user edit how speech is recognised and how long a call waits before the answer, plus
 * the extras of Fish Audio or Cartesia when one of them is the provider. The stored settings are
 * read into form values, the fields change those values, and a submit turns them into a patch.
 */
import type { EngineConfig } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { uiLocale } from '../../i18n/translate';
import { SelectField } from '../../shell/kit/SelectField';
import { SaveLine } from '../SaveLine';
import { useConfigForm } from '../useConfigForm';
import { CartesiaFields } from './CartesiaFields';
import { FishFields } from './FishFields';
import {
  CARTESIA_LANGUAGE_RE,
  DEFAULT_CALL_PAUSE_MS,
  extrasPatch,
  pauseChoices,
  readExtrasForm,
  STT_LANGUAGES,
} from './voiceExtras';

/** How speech is heard and paced, and what single providers offer besides. */
export function VoiceExtrasForm({ config }: { config: EngineConfig }) {
  const { t } = useI18n();
  const { provider } = config.tts;
  // Without a saved ElevenLabs key the choice of recogniser is not shown. The language of
  // recognition stays available either way.
  const hasElevenLabsKey = config.savedKeys.ttsKey.configured;
  const { tts } = config.parity656;
  // The form starts from the stored settings and is converted to a patch by the second argument.
  // That step needs more than the form: the provider, the key flag and the stored Fish model go
  // along with it.
  const { form, change, save, ...saving } = useConfigForm(readExtrasForm(tts), (form) =>
    extrasPatch(form, { provider, hasElevenLabsKey, fishModel: tts.fishModel }),
  );
  // True at once for a provider other than Cartesia, so a leftover language text does not disable
  // the save line.
  const isLanguageRight =
    provider !== 'cartesia' || CARTESIA_LANGUAGE_RE.test(form.cartesiaLanguage.trim());

  // The label for one pause, given in milliseconds. For 800 the number is 0.8, written in the
  // style of the interface language, and the default pause is marked as such.
  const describePause = (pause: number) => {
    const seconds = (pause / 1000).toLocaleString(uiLocale(), { maximumFractionDigits: 1 });
    const text = t('{value0} с', { value0: seconds });
    return pause === DEFAULT_CALL_PAUSE_MS ? `${text}${t(' · по умолчанию')}` : text;
  };

  // Pauses are numbers in the list but strings in the form, hence the String call on each option
  // value. The list is built from the current pause.
  return (
    <form noValidate onSubmit={save}>
      <div className="advanced-card__pair">
        {hasElevenLabsKey && (
          <SelectField
            label={t('Распознавание речи')}
            data-r19j-hear-with=""
            value={form.hearWith}
            options={[
              ['device', t('Устройство (бесплатно)')],
              ['elevenlabs', 'ElevenLabs'],
            ]}
            onChange={(hearWith) => change({ hearWith })}
          />
        )}
        <SelectField
          label={t('Язык распознавания')}
          data-r19j-hear-language=""
          value={form.hearLanguage}
          options={[
            ['', t('Автоматически')],
            ...STT_LANGUAGES.map((code) => [code, code.toUpperCase()] as const),
          ]}
          onChange={(hearLanguage) => change({ hearLanguage })}
        />
      </div>
      <SelectField
        label={t('Пауза перед ответом в звонке')}
        data-r19j-call-pause=""
        value={form.pause}
        options={pauseChoices(form.pause).map((pause) => [String(pause), describePause(pause)])}
        onChange={(pause) => change({ pause })}
      />
      {provider === 'fish' && <FishFields form={form} onChange={change} />}
      {provider === 'cartesia' && (
        <CartesiaFields form={form} isLanguageRight={isLanguageRight} onChange={change} />
      )}
      <SaveLine {...saving} mark="data-r19j-voice-extras-save" disabled={!isLanguageRight} />
    </form>
  );
}
