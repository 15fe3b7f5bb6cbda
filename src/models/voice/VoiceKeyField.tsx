/*
 * Asks for the API key of the selected speech provider and tells whether one is already stored.
 * Providers fall into three groups: those with a direct key, which is looked up in the shared
 * keys; those with a key field of their own; and those with no field, for which nothing is drawn.
 * A stored key itself is never put into the field, as the value comes from the parent and the
 * configuration is asked just for its configured flags.
 */
import type { EngineConfig, SavedKeyName } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Pill } from '../../shell/kit/Pill';
import { SecretField } from '../formFields';
import { isLiveVoiceReady } from './liveVoice';
import {
  DIRECT_KEY_TTS_PROVIDERS,
  isDirectKeyProvider,
  TTS_KEY_FIELDS,
  ttsProviderLabel,
} from './voiceProviders';

/** Shows which features the OpenAI key enables. */
function VoiceReadiness({ config }: { config: EngineConfig }) {
  const { t } = useI18n();
  // Dictation and reading aloud depend on this key alone. Calls have a check of their own that
  // looks at the whole configuration, so their pill can differ from the other two.
  const hasKey = config.keys.openai.configured;
  const features = [
    { id: 'dictation', name: t('Диктовка'), isReady: hasKey },
    { id: 'tts', name: t('Озвучка'), isReady: hasKey },
    { id: 'call', name: t('Звонок'), isReady: isLiveVoiceReady(config) },
  ];
  // The status role lets screen readers announce the change when a key is saved.
  return (
    <div
      role="status"
      className="settings-card__actions"
      aria-label={t('Готовность голоса')}
      data-r19i-voice-ready=""
    >
      <Pill tone={hasKey ? 'success' : 'muted'}>
        {hasKey ? t('Ключ сохранён') : t('Нет ключа')}
      </Pill>
      {features.map(({ id, name, isReady }) => (
        <Pill key={id} tone={isReady ? 'success' : 'muted'}>
          <span data-r19i-ready={id} data-ready={isReady ? '1' : '0'}>
            {`${name}: ${isReady ? t('готово') : t('нужен ключ')}`}
          </span>
        </Pill>
      ))}
    </div>
  );
}

interface VoiceKeyFieldProps {
  provider: string;
  config: EngineConfig;
  /**
   * The key as typed so far, owned by the parent. It reaches the input together with onChange
   * through the spread of the remaining props.
   */
  value: string;
  onChange: (key: string) => void;
}

/**
 * Names the saved-key flag for providers outside the direct group. A provider not listed here
 * gives undefined, and then the speech settings alone tell whether a key is stored.
 */
const savedFlags: Record<string, SavedKeyName | undefined> = {
  elevenlabs: 'ttsKey',
  fish: 'fishAudioKey',
  gemini: 'geminiTtsKey',
};

/**
 * The field for the key of the selected provider, with the information whether one is saved.
 * Hidden if the provider needs no key.
 */
export function VoiceKeyField({ provider, config, ...field }: VoiceKeyFieldProps) {
  const { t } = useI18n();
  // This check also narrows the type of the provider, which the lookups by provider further down
  // rely on.
  if (!isDirectKeyProvider(provider)) {
    if (!TTS_KEY_FIELDS[provider]) return null;
    const { tts, savedKeys } = config;
    const flag = savedFlags[provider];
    // The first test holds just for the provider that is saved at present. If 'system' is saved
    // and 'fish' is selected, it fails, and the fishAudioKey flag decides.
    const isKeySaved =
      (tts.configured && tts.provider === provider) || (flag && savedKeys[flag].configured);
    return (
      <SecretField
        {...field}
        label={`${t('Новый ключ для')} ${ttsProviderLabel(provider)}`}
        placeholder={
          isKeySaved ? t('Оставьте пустым, чтобы сохранить текущий ключ') : t('Вставьте ключ API')
        }
      />
    );
  }
  // A direct key belongs to the provider and not to speech, so its state is read from the shared
  // keys whichever speech provider is saved.
  const isSaved = config.keys[provider].configured;
  const isOpenAi = provider === 'openai';
  const emptyPlaceholder = isOpenAi ? t('Вставьте ключ sk-…') : t('Вставьте ключ API');
  return (
    <>
      <SecretField
        {...field}
        {...(isOpenAi ? { 'data-r19i-openai-key': '' } : { 'data-r19i-direct-key': provider })}
        label={t(DIRECT_KEY_TTS_PROVIDERS[provider].field)}
        placeholder={
          isSaved ? t('Ключ сохранён · введите новый, чтобы заменить его') : emptyPlaceholder
        }
        hint={
          isOpenAi
            ? t(
                'Один ключ включает диктовку, озвучку и звонки. Он уходит только в ваш Tolva и больше не показывается.',
              )
            : t(
                'Общий ключ провайдера: включает озвучку и модели этого провайдера. Хранится в Tolva и больше не показывается.',
              )
        }
      />
      {isOpenAi ? (
        <VoiceReadiness config={config} />
      ) : (
        <span data-r19i-direct-status={provider}>
          <Pill tone={isSaved ? 'success' : 'muted'}>
            {isSaved ? t('Ключ сохранён') : t('Нет ключа')}
          </Pill>
        </span>
      )}
    </>
  );
}
