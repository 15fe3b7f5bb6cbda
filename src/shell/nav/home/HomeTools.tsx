import { Activity, Brain } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import { ToolButton } from '../../kit/ToolButton';
import { ProfileViewsButton } from '../profile/ProfileViewsButton';

interface HomeToolsProps {
  onOpenMemory?: () => void;
  hasChat: boolean;
  onBeforeOpen: () => void;
}

/** The chat below the sheet opens its activity itself, where it has any. */
const findActivityControl = () => document.querySelector<HTMLElement>('[data-chat-activity579]');

export function HomeTools({ onOpenMemory, hasChat, onBeforeOpen }: HomeToolsProps) {
  const { t } = useI18n();
  const hasActivity = hasChat && findActivityControl() !== null;
  return (
    <div className="mv4-hometools" data-mv4-hometools="">
      {onOpenMemory && (
        <ToolButton
          className="mv4-hometools__btn"
          data-mv4-home-memory=""
          icon={Brain}
          label={t('Инструменты и память')}
          onClick={() => {
            onBeforeOpen();
            onOpenMemory();
          }}
        >
          {t('Инструменты и память')}
        </ToolButton>
      )}
      {hasActivity && (
        <ToolButton
          className="mv4-hometools__btn"
          data-mv4-home-activity=""
          icon={Activity}
          label={t('Активность чата')}
          onClick={() => {
            onBeforeOpen();
            window.setTimeout(() => findActivityControl()?.click());
          }}
        >
          {t('mv4.activity')}
        </ToolButton>
      )}
      <ProfileViewsButton className="mv4-hometools__btn" isNamed onBeforeOpen={onBeforeOpen} />
    </div>
  );
}
