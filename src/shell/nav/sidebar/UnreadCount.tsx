import { useI18n } from '../../../i18n/I18nProvider';
import { CountBadge } from '../../kit/CountBadge';
import { useStore } from '../../kit/useStore';
import { useWorkspace } from '../../screens/useWorkspace';

/** The number of unread answers in a thread, at the corner of the bot's avatar. */
export function UnreadCount({ threadId }: { threadId: string }) {
  const { t } = useI18n();
  const { workspaceStore } = useWorkspace();
  const count = useStore(workspaceStore, (state) => state.unreadByThread[threadId]);
  if (!count) return null;
  const label = t('непрочитанных: {value0}', { value0: count });
  return (
    <CountBadge
      className="status-face__count"
      value={count}
      max={9}
      role="img"
      aria-label={label}
    />
  );
}
