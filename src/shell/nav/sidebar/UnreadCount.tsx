import { useI18n } from '../../../i18n/I18nProvider';
import { Count } from '../../kit/Count';
import { useStore } from '../../kit/useStore';
import { useWorkspace } from '../../screens/useWorkspace';

/** How many answers in a thread nobody has seen yet, over the corner of its bot's face. */
export function UnreadCount({ threadId }: { threadId: string }) {
  const { t } = useI18n();
  const { workspaceStore } = useWorkspace();
  const count = useStore(workspaceStore, (state) => state.unreadByThread[threadId]);
  if (!count) return null;
  const label = t('непрочитанных: {value0}', { value0: count });
  return (
    <Count className="status-face__count" value={count} most={9} role="img" aria-label={label} />
  );
}
