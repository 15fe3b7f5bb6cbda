/*
 * Edits and saves the provider, voice, speed and key used for reading aloud. The form values start
 * from the configuration; choosing a provider swaps the values that belong to it, and a submit
 * sends a patch, then loads the voices and fills in a missing one. The form can also be told from
 * elsewhere to select OpenAI, either by a request left before it appeared or by a page event while
 * it is open. The order within a submit matters, since the voice list belongs to the saved
 * provider.
 */
import { type FormEvent, useEffect, useEffectEvent, useRef, useState } from 'react';
import { onPageEvent } from '../../engine/pageEvents';
import { asRecord } from '../../engine/records/coerce';
import type { EngineConfig } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { RefreshButton } from '../../shell/kit/RefreshButton';
import { SelectField } from '../../shell/kit/SelectField';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import { useAction } from '../../shell/kit/useAction';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { CardActions } from '../CardActions';
import { CheckField } from '../formFields';
import { useConfigValues } from '../useConfigForm';
import { takeVoicePrefill } from './openVoiceSettings';
import { VoiceKeyField } from './VoiceKeyField';
import { buildVoicePatch, changeProvider, getVoiceToSave, toVoiceForm } from './voiceForm';
import {
  DIRECT_KEY_TTS_PROVIDERS,
  isDirectKeyProvider,
  speedOptions,
  TTS_PROVIDERS,
} from './voiceProviders';
import './VoiceSettingsForm.css';
import { ServerAddressField } from '../../shell/kit/ServerAddressField';

/**
 * The delay before the page scrolls to this card. The cards above may still be loading and would
 * move it.
 */
const SCROLL_DELAY_MS = 60;

export function VoiceSettingsForm({ config }: { config: EngineConfig }) {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
  const voices = useStore(settingsStore, (state) => state.voices);
  const voicesError = useStore(settingsStore, (state) => state.voicesError);
  // The key is added to the form as an empty text, so a stored key never appears in the field.
  const { form, change, save } = useConfigValues(
    config,
    ({ tts }) => ({ ...toVoiceForm(tts), key: '' }),
    [['provider', 'voice', 'baseUrl', 'model', 'key']],
  );
  const [notice, setNotice] = useState<string | null>(null);
  const { running, run, error } = useAction();
  const element = useRef<HTMLFormElement>(null);
  const { provider, key } = form;
  const { providers } = config.parity656.tts;
  // An empty list from the engine means no restriction. The saved provider is always kept, since
  // the select could not show the current value otherwise.
  const availableProviders = TTS_PROVIDERS.filter(
    ({ id }) => providers.length === 0 || providers.includes(id) || id === config.tts.provider,
  );
  // For OpenAI the stored key decides, even before OpenAI is saved as the provider. The others use
  // the ready flag of the saved speech settings.
  const isReady = provider === 'openai' ? config.keys.openai.configured : config.tts.ready;

  // The typed key is dropped with the switch; otherwise a key entered for one provider could be
  // saved for the next. An old success message would no longer fit either.
  const choose = (id: string) => {
    change({ ...changeProvider(id, form.voice, config.tts), key: '' });
    setNotice(null);
  };

  // The elements are looked up when the timer fires, not when it is set. By then a switch to
  // OpenAI has been rendered and its key field exists. If the form has gone meanwhile, the ref is
  // null and nothing happens.
  const scrollToCard = () =>
    setTimeout(() => {
      const card = element.current?.closest('.advanced-card');
      card?.scrollIntoView({ behavior: 'smooth', block: 'start' });
      const field = element.current?.querySelector<HTMLElement>('[data-r19i-openai-key]');
      // Without preventScroll the focus would make the browser jump to the field and disturb the
      // smooth scrolling.
      field?.focus({ preventScroll: true });
    }, SCROLL_DELAY_MS);

  // As an effect event it sees the current configuration and form, although the effect that calls
  // it runs just once.
  const selectOpenAi = useEffectEvent((keepWorkingProvider: boolean) => {
    // The system voice does not count as a working provider. A ready 'elevenlabs' is kept when the
    // flag asks for it, while a ready 'system' is replaced by OpenAI.
    const isWorking = config.tts.ready && config.tts.provider !== 'system';
    if (!keepWorkingProvider || !isWorking) choose('openai');
    scrollToCard();
  });
  useEffect(() => {
    // A request left before this form was mounted. Taking it also removes it, so it works once,
    // and it respects a provider that already works.
    if (takeVoicePrefill() === 'openai') selectOpenAi(true);
    return onPageEvent('tolva:voice-prefill', (detail) => {
      if (asRecord(detail).provider !== 'openai') return;
      // The open form handles the event directly, so a stored request is discarded here. It would
      // otherwise be applied again at the next mount.
      takeVoicePrefill();
      // During an event OpenAI is selected even if another provider works.
      selectOpenAi(false);
    });
  }, []);

  const submit = async (event: FormEvent) => {
    event.preventDefault();
    setNotice(null);
    // Noted before the save, because the key field is emptied afterwards and the message still has
    // to tell whether a key was entered.
    const hasKey = key.trim() !== '';
    const isDone = await run('save', async () => {
      let saved = form;
      await save((values) => {
        // Keeps the values that were really sent. The steps after the save must use these and not
        // the form, which the user may have changed meanwhile.
        saved = values;
        return settingsStore.saveConfig(buildVoicePatch(values, values.key, config.live));
      });
      const { provider } = saved;
      const isDirect = isDirectKeyProvider(provider);
      // The message names the key if one was typed for a direct provider. In the other cases it
      // just confirms the save.
      if (hasKey && isDirect) {
        const { name } = DIRECT_KEY_TTS_PROVIDERS[provider];
        setNotice(
          provider === 'openai'
            ? t('Ключ OpenAI сохранён. Диктовка, озвучка и звонки готовы.')
            : t('Ключ {value0} сохранён.', { value0: name }),
        );
      } else setNotice(t('Сохранено'));
      // Started without waiting, so the voices do not have to wait for the media models.
      if (hasKey || isDirect) void settingsStore.loadMediaModels();
      // Has to follow the save, as the voices are loaded for the saved provider. With an empty
      // list, first is undefined and the step below is skipped.
      const [first] = await settingsStore.loadVoices();
      // The system provider can do without a voice. For the others, getVoiceToSave tells whether
      // the sent values amount to a voice; if not, the first listed one is stored.
      const needsVoice = provider !== 'system' && !getVoiceToSave(saved).trim();
      if (first && needsVoice) {
        // A second, small patch with just the provider and voice, so the key is not sent again.
        await settingsStore.saveConfig({ tts: { provider, voice: first.id } });
      }
    });
    // After a failure the key has to be typed again, while the other fields keep what was entered.
    if (!isDone) change({ key: '' });
  };

  // The address field is for Chatterbox alone, and the model field for Chatterbox and Gemini. The
  // voice is free text with suggestions, so an ID missing from the list can still be entered.
  return (
    <form ref={element} onSubmit={submit}>
      <div className="advanced-card__pair">
        <SelectField
          label={t('iux.provider')}
          data-r19i-voice-provider=""
          value={provider}
          options={availableProviders.map(({ id, label }) => [id, t(label)])}
          onChange={choose}
        />
        <SelectField
          label={t('Скорость')}
          value={form.speed}
          options={speedOptions}
          onChange={(speed) => change({ speed })}
        />
      </div>
      <TextField
        label={t('Голос или ID голоса')}
        list="tolva-voices"
        autoComplete="off"
        placeholder={
          provider === 'system' ? t('Голос операционной системы') : t('Выберите или введите ID')
        }
        value={form.voice}
        onChange={({ target }) => change({ voice: target.value })}
      />
      <datalist id="tolva-voices">
        {/* The voices were loaded for the saved provider, so they are not suggested for another one. */}
        {provider === config.tts.provider &&
          voices.map(({ id, name }) => <option key={id} value={id} label={name} />)}
      </datalist>
      {voicesError && (
        <div className="r19i-voices-error" data-r19i-voices-error="">
          <p role="alert">{t('Голоса не загрузились: {value0}', { value0: voicesError })}</p>
          <Button size="sm" data-r19i-voices-retry="" onClick={settingsStore.loadVoices}>
            {t('Повторить')}
          </Button>
        </div>
      )}
      {provider === 'chatterbox' && (
        <ServerAddressField
          label={t('Адрес Chatterbox')}
          placeholder="http://127.0.0.1:8000"
          value={form.baseUrl}
          onValue={(baseUrl) => change({ baseUrl })}
        />
      )}
      {(provider === 'chatterbox' || provider === 'gemini') && (
        <TextField
          label={t('Модель')}
          placeholder={t('Модель провайдера')}
          spellCheck={false}
          value={form.model}
          onChange={({ target }) => change({ model: target.value })}
        />
      )}
      <VoiceKeyField
        provider={provider}
        config={config}
        value={key}
        onChange={(typed) => change({ key: typed })}
      />
      <CheckField
        label={t('Озвучивать каждый ответ')}
        note={t('Это можно выключить в любой момент.')}
        checked={form.everyReply}
        onChange={(everyReply) => change({ everyReply })}
      />
      {error && <p role="alert">{error}</p>}
      {notice && (
        <p role="status" data-r19i-notice="">
          {notice}
        </p>
      )}
      <CardActions isBusy={running !== null}>
        <RefreshButton label={t('Обновить голоса')} onRefresh={settingsStore.loadVoices} />
        <Button variant="primary" type="submit" disabled={running !== null}>
          {running && <Spinner />}
          {t('Сохранить голос')}
        </Button>
        <Pill tone={isReady ? 'success' : 'muted'}>
          {isReady ? t('Голос готов') : t('Нужна настройка')}
        </Pill>
      </CardActions>
    </form>
  );
}
