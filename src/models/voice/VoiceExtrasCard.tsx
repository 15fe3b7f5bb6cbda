import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { AdvancedCard } from '../AdvancedCard';
import { BotVoiceCard } from './BotVoiceCard';
import { VoiceExtrasForm } from './VoiceExtrasForm';
import { VoiceSample } from './VoiceSample';

/** The settings for speech recognition and pauses, a voice sample, and the voice of each bot. */
export function VoiceExtrasCard() {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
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
