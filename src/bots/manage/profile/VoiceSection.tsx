/*
 * Shows the live call control next to a button that opens the settings at their voice page. It
 * keeps no state and takes no props, since what it needs comes from the workspace callbacks.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Screen } from '../../../shell/screens/Screen';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { ProfileSection } from './ProfileSection';

export function VoiceSection() {
  const { t } = useI18n();
  const { callbacks } = useWorkspace();
  return (
    <ProfileSection title={t('Голосовой чат')}>
      <div className="bot-profile-voice">
        <span>{t('Голос')}</span>
        <Screen name="LiveCallControl" />
        <Button size="sm" onClick={() => callbacks.onOpenSettings('voice')}>
          {t('Настроить голос')}
        </Button>
      </div>
    </ProfileSection>
  );
}
