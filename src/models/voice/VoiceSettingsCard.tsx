/*
 * Frames the main voice form with its heading, icon and explanation. The form is given as a
 * function of the configuration, so that ConfigCard can supply the loaded one, with a separate
 * text for the time of loading.
 */
import { AudioLines } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { ConfigCard } from '../ConfigCard';
import { VoiceSettingsForm } from './VoiceSettingsForm';

/** The settings for reading answers aloud. */
export function VoiceSettingsCard() {
  const { t } = useI18n();
  return (
    <ConfigCard
      id="voice-settings"
      topic="voice"
      eyebrow={t('Голос и звонки')}
      heading={t('Как Tolva озвучивает ответы')}
      icon={<AudioLines aria-hidden="true" />}
      about={t(
        'Провайдер, голос и скорость хранятся в движке. Поля ключей при открытии всегда пусты: сохранённые значения не показываются.',
      )}
      loadingText={t('Загружаем настройки голоса')}
    >
      {(config) => <VoiceSettingsForm config={config} />}
    </ConfigCard>
  );
}
