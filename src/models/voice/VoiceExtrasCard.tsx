/*
 * Builds the card for speech recognition, call pauses and voice samples. The configuration comes
 * from the settings store, and the form turns it into editable text values, passes them to the
 * fields of the selected provider, and builds a patch from them on saving. The sample and the bot
 * settings sit beside this form and act on their own, so using them does not submit it.
 */
import type { EngineConfig } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { uiLocale } from '../../i18n/translate';
import { SelectField } from '../../shell/kit/SelectField';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { AdvancedCard } from '../AdvancedCard';
import { SaveButtonRow } from '../SaveButtonRow';
import { useConfigForm } from '../useConfigForm';
import { BotVoiceCard } from './BotVoiceCard';
import { CartesiaFields } from './CartesiaFields';
import { FishFields } from './FishFields';
import { VoiceSample } from './VoiceSample';
import {
  buildExtrasPatch,
  CARTESIA_LANGUAGE_RE,
  DEFAULT_CALL_PAUSE_MS,
  getPauseChoices,
  STT_LANGUAGES,
  toExtrasForm,
} from './voiceExtras';

/** The settings for speech recognition and pauses, and those of single providers. */
function VoiceExtrasForm({ config }: { config: EngineConfig }) {
  const { t } = useI18n();
  const { provider } = config.tts;
  // Decides whether ElevenLabs can be picked for recognition at all. The patch builder gets the
  // same flag, so both work from the same condition.
  const hasElevenLabsKey = config.savedKeys.ttsKey.configured;
  const { tts } = config.parity656;
  // The second argument reads the form values out of a configuration, and the third turns edited
  // values into a patch. The patch builder also gets the stored Fish model, next to the one in the
  // form. What remains of the result goes to the save row.
  const { form, change, save, ...saving } = useConfigForm(
    config,
    ({ parity656 }) => toExtrasForm(parity656.tts),
    (form) => buildExtrasPatch(form, { provider, hasElevenLabsKey, fishModel: tts.fishModel }),
  );
  // The language counts only while Cartesia is the provider; for any other one its text cannot
  // block saving. Spaces around the code are ignored, so ' en ' is tested as 'en'.
  const isLanguageValid =
    provider !== 'cartesia' || CARTESIA_LANGUAGE_RE.test(form.cartesiaLanguage.trim());

  // Turns milliseconds into a label in seconds with at most one decimal. A pause of 1500 gives 1.5
  // and 2000 gives 2, with the decimal sign of the interface language. The default pause gets an
  // extra note.
  const describePause = (pause: number) => {
    const seconds = (pause / 1000).toLocaleString(uiLocale(), { maximumFractionDigits: 1 });
    const text = t('{value0} с', { value0: seconds });
    return pause === DEFAULT_CALL_PAUSE_MS ? `${text}${t(' · по умолчанию')}` : text;
  };

  // With noValidate the browser does not stop a submit over its own field checks. The language
  // check works by disabling the save button instead.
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
        options={getPauseChoices(form.pause).map((pause) => [String(pause), describePause(pause)])}
        onChange={(pause) => change({ pause })}
      />
      {provider === 'fish' && <FishFields form={form} onChange={change} />}
      {provider === 'cartesia' && (
        <CartesiaFields form={form} isLanguageValid={isLanguageValid} onChange={change} />
      )}
      <SaveButtonRow
        {...saving}
        dataAttribute="data-r19j-voice-extras-save"
        disabled={!isLanguageValid}
      />
    </form>
  );
}

/** The settings for speech recognition and pauses, a voice sample, and the voice of each bot. */
export function VoiceExtrasCard() {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
  // While the configuration is missing, the form is left out and the sample gets undefined, which
  // it treats as not ready. The bot voices do not depend on it.
  const config = useStore(settingsStore, (state) => state.config);
  return (
    <AdvancedCard
      data-r19j-voice-extras=""
      eyebrow={t('Голос')}
      heading={t('Распознавание, паузы и проба голоса')}
    >
      {config && <VoiceExtrasForm config={config} />}
      <VoiceSample tts={config?.tts} />
      <BotVoiceCard />
    </AdvancedCard>
  );
}
