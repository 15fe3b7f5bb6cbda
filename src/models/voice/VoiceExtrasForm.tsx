import type { FormEvent } from 'react';
import { useState } from 'react';
import type { EngineConfig } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { uiLocale } from '../../i18n/translate';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { SelectField } from '../fields';
import { useToldForm } from '../useToldForm';
import { CartesiaFields } from './CartesiaFields';
import { FishFields } from './FishFields';
import { hasCalls, hasDictation } from './listening';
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
  const { settingsStore } = useWorkspace();
  const { form, edit, begin } = useToldForm(readExtrasForm(config.parity656.tts));
  const [isSaved, setSaved] = useState(false);
  const { running, run, error } = useAction();
  const { provider } = config.tts;
  const hasElevenLabsKey = config.savedKeys.ttsKey.configured;
  const isLanguageRight =
    provider !== 'cartesia' || CARTESIA_LANGUAGE_RE.test(form.cartesiaLanguage.trim());

  const change = (fields: Partial<typeof form>) => {
    edit(fields);
    setSaved(false);
  };
  const describePause = (pause: number) => {
    const seconds = (pause / 1000).toLocaleString(uiLocale(), { maximumFractionDigits: 1 });
    const text = t('{value0} с', { value0: seconds });
    return pause === DEFAULT_CALL_PAUSE_MS ? `${text}${t(' · по умолчанию')}` : text;
  };
  const save = async (event: FormEvent) => {
    event.preventDefault();
    setSaved(false);
    const isDone = await run('save', () =>
      settingsStore.saveConfig(extrasPatch(form, { provider, hasElevenLabsKey })),
    );
    if (!isDone) return;
    begin();
    setSaved(true);
  };

  return (
    <form noValidate onSubmit={save}>
      {hasDictation() && (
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
      )}
      {hasCalls() && (
        <SelectField
          label={t('Пауза перед ответом в звонке')}
          data-r19j-call-pause=""
          value={form.pause}
          options={pauseChoices(form.pause).map((pause) => [String(pause), describePause(pause)])}
          onChange={(pause) => change({ pause })}
        />
      )}
      {provider === 'fish' && <FishFields form={form} onChange={change} />}
      {provider === 'cartesia' && (
        <CartesiaFields form={form} isLanguageRight={isLanguageRight} onChange={change} />
      )}
      {error && <p role="alert">{error}</p>}
      <div className="settings-card__actions">
        <Button
          type="submit"
          data-r19j-voice-extras-save=""
          disabled={running !== null || !isLanguageRight}
        >
          {running && <Spinner />}
          {t('Сохранить')}
        </Button>
        {isSaved && <span role="status">{t('Сохранено')}</span>}
      </div>
    </form>
  );
}
