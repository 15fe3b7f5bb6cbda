import { AudioLines } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Spinner } from '../../shell/kit/Spinner';
import { UnavailableState } from '../../shell/kit/UnavailableState';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { AdvancedCard } from '../AdvancedCard';
import { VoiceSettingsForm } from './VoiceSettingsForm';

/** How the bots' answers are spoken. */
export function VoiceSettingsCard() {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
  const config = useStore(settingsStore, (state) => state.config);
  const error = useStore(settingsStore, (state) => state.configError);
  return (
    <AdvancedCard
      id="voice-settings"
      eyebrow={t('Голос и звонки')}
      heading={t('Как Tolva озвучивает ответы')}
      icon={<AudioLines aria-hidden="true" />}
      about={t(
        'Провайдер, голос и скорость хранятся в движке. Поля ключей при открытии всегда пусты: сохранённые значения не показываются.',
      )}
    >
      {config ? (
        <VoiceSettingsForm config={config} />
      ) : error ? (
        <div data-r19g-config-error="voice">
          <UnavailableState description={error} onRetry={settingsStore.loadConfig} />
        </div>
      ) : (
        <Spinner label={t('Загружаем настройки голоса')} />
      )}
    </AdvancedCard>
  );
}
