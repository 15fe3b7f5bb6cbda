/*
 * Shows a row of pills that tell whether the OpenAI key is stored and whether dictation, reading
 * aloud and calls are ready. It is computed from the configuration on each render and has no
 * state.
 */
import type { EngineConfig } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Pill } from '../../shell/kit/Pill';
import { isLiveVoiceReady } from './liveVoice';

/** Shows which features the OpenAI key enables. */
export function VoiceReadiness({ config }: { config: EngineConfig }) {
  const { t } = useI18n();
  const hasKey = config.keys.openai.configured;
  // The first two entries follow the key directly. The call entry may need more than the key, so
  // it has its own check. The ids also end up in the data attributes.
  const features = [
    { id: 'dictation', name: t('Диктовка'), isReady: hasKey },
    { id: 'tts', name: t('Озвучка'), isReady: hasKey },
    { id: 'call', name: t('Звонок'), isReady: isLiveVoiceReady(config) },
  ];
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
