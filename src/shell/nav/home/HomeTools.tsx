import { Activity, Brain } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';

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
  if (!onOpenMemory && !hasActivity) return null;
  return (
    <div className="mv4-hometools" data-mv4-hometools="">
      {onOpenMemory && (
        <button
          type="button"
          className="mv4-hometools__btn"
          data-mv4-home-memory=""
          aria-label={t('Инструменты и память')}
          title={t('mv4.memory_row')}
          onClick={() => {
            onBeforeOpen();
            onOpenMemory();
          }}
        >
          <Brain aria-hidden="true" />
          {t('mv4.memory_row')}
        </button>
      )}
      {hasActivity && (
        <button
          type="button"
          className="mv4-hometools__btn"
          data-mv4-home-activity=""
          aria-label={t('Активность чата')}
          title={t('Активность чата')}
          onClick={() => {
            onBeforeOpen();
            window.setTimeout(() => findActivityControl()?.click());
          }}
        >
          <Activity aria-hidden="true" />
          {t('mv4.activity')}
        </button>
      )}
    </div>
  );
}
