import { c9IntentFromInboxItem } from '../../../engine/inboxApproval';
import { emitPageEvent } from '../../../engine/pageEvents';
import type { InboxItem } from '../../../engine/records/workspaceTypes';
import type { EngineState } from '../../engineState/types';
import type { WorkspaceStore } from '../../stores/types';
import { useInboxActions } from '../../stores/useInboxActions';

export const findApproval = (item: InboxItem): string | null =>
  c9IntentFromInboxItem(item, document.location.href);

/**
 * The actions of the inbox on phones. An item that asks for an approval opens the approval and
 * not its thread.
 */
export function usePhoneInbox(
  engine: EngineState,
  workspaceStore: WorkspaceStore,
  onOpenChat: () => void,
) {
  const actions = useInboxActions(engine, workspaceStore, onOpenChat);
  const approve = (item: InboxItem, intentId: string) =>
    actions.run(item.id, async () => {
      emitPageEvent('tolva:c9-approve', { intentId });
      // A failure is ignored, because the approval has already opened. The next load of the inbox
      // shows whether the item is marked as read.
      if (!item.read) await workspaceStore.markInbox(item.id, 'read').catch(() => {});
    });
  return {
    ...actions,
    open(item: InboxItem) {
      const intentId = findApproval(item);
      return intentId ? approve(item, intentId) : actions.open(item);
    },
  };
}
