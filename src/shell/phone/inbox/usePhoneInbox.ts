import { c9IntentFromInboxItem } from '../../../engine/inboxApproval';
import { tell } from '../../../engine/pageEvents';
import type { InboxItem } from '../../../engine/records/workspaceTypes';
import type { EngineState } from '../../engineState/types';
import type { WorkspaceStore } from '../../stores/types';
import { useInboxActions } from '../../stores/useInboxActions';

export const findApproval = (item: InboxItem): string | null =>
  c9IntentFromInboxItem(item, document.location.href);

/** The actions of the inbox; an item that asks for an approval opens that and not its thread. */
export function usePhoneInbox(
  engine: EngineState,
  workspaceStore: WorkspaceStore,
  onOpenChat: () => void,
) {
  const actions = useInboxActions(engine, workspaceStore, onOpenChat);
  const approve = (item: InboxItem, intentId: string) =>
    actions.run(item.id, async () => {
      tell('tolva:c9-approve', { intentId });
      // The approval is what matters; the next load of the inbox tells whether it was marked.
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
