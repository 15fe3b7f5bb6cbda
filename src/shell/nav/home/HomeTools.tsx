/*
 * Draws the row of tool buttons below the bot list. The memory and activity buttons depend on
 * their props, while the profile views button is always there. Each action calls `onBeforeOpen`
 * first, and the activity then waits for a later task before it looks for its target in the page.
 */
import { Activity, Brain } from 'lucide-react';
import { emitPageEvent } from '../../../engine/pageEvents';
import { useI18n } from '../../../i18n/I18nProvider';
import { ToolButton } from '../../kit/ToolButton';
import { ProfileViewsButton } from '../profile/ProfileViewsButton';

interface HomeToolsProps {
  onOpenMemory?: () => void;
  /**
   * Without a chat there is no activity to show, so the button is left out.
   */
  hasChat: boolean;
  onBeforeOpen: () => void;
}

/**
 * Finds the activity button of the chat. While a room or another page covers the chat, this
 * button does not exist, and the activity opens in the side panel.
 */
const findActivityControl = () => document.querySelector<HTMLElement>('[data-chat-activity579]');

export function HomeTools({ onOpenMemory, hasChat, onBeforeOpen }: HomeToolsProps) {
  const { t } = useI18n();
  return (
    <div className="mv4-hometools" data-mv4-hometools="">
      {onOpenMemory && (
        <ToolButton
          className="mv4-hometools__btn"
          data-mv4-home-memory=""
          icon={Brain}
          label={t('Инструменты и память')}
          title={t('mv4.memory_row')}
          onClick={() => {
            onBeforeOpen();
            onOpenMemory();
          }}
        >
          {t('mv4.memory_row')}
        </ToolButton>
      )}
      {hasChat && (
        <ToolButton
          className="mv4-hometools__btn"
          data-mv4-home-activity=""
          icon={Activity}
          label={t('Активность чата')}
          onClick={() => {
            onBeforeOpen();
            // The control is looked up in a later task, after the press has been handled and the
            // page could react to the closing. A lookup at once could judge the page as it was
            // behind the sheet.
            window.setTimeout(() => {
              const control = findActivityControl();
              // A click on the real button reuses its own behaviour. The event is only the
              // fallback, so the activity is not opened twice.
              if (control) control.click();
              else emitPageEvent('tolva:open-activity-590');
            });
          }}
        >
          {t('mv4.activity')}
        </ToolButton>
      )}
      <ProfileViewsButton className="mv4-hometools__btn" hasLabel onBeforeOpen={onBeforeOpen} />
    </div>
  );
}
