import { useEffect } from 'react';
import { tell } from '../../engine/pageEvents';
import type { InboxAction, InboxItem } from '../../engine/records/workspaceTypes';
import { translate } from '../../i18n/translate';
import type { EngineState } from '../engineState/types';
import { useAction } from '../kit/useAction';
import { neighbours } from '../screens/neighbours';
import type { WorkspaceStore } from './types';

/** What can be done in the inbox. While an item opens, `running` is its id. */
export function useInboxActions(
  engine: EngineState,
  workspaceStore: WorkspaceStore,
  onOpened: () => void,
) {
  const { running, run, error, setError } = useAction();
  useEffect(() => void workspaceStore.loadInbox(), [workspaceStore]);
  return {
    running,
    run,
    error,
    mark: ({ id }: InboxItem, action: InboxAction) =>
      run(`${id}:${action}`, () => workspaceStore.markInbox(id, action)),
    readAll: () => run('all', workspaceStore.markAllInboxRead),
    open: ({ id, origin, room, read, waitsFor }: InboxItem) =>
      run(id, async () => {
        if (room) {
          // To open it is to read it, after which there is nothing left to mark.
          if (!read) await workspaceStore.markInbox(id, 'read');
          const { id: roomId, messageId, tab } = room;
          tell('tolva:r20a', { view: 'open', roomId, messageId, tab });
          onOpened();
          return;
        }
        if (waitsFor === 'access') {
          if (!read) await workspaceStore.markInbox(id, 'read');
          tell('tolva:r19', { view: 'access', tab: 'requests' });
          onOpened();
          return;
        }
        if (!origin) return;
        const { botId, threadId, messageId } = origin;
        if (!(await engine.openSearchResult({ type: 'message', botId, threadId }))) {
          setError(translate('Этот бот или диалог больше недоступен'));
          return;
        }
        if (!read) await workspaceStore.markInbox(id, 'read');
        onOpened();
        if (messageId) void neighbours.showMessage(engine, { botId, threadId, id: messageId });
      }),
  };
}

export type InboxActions = ReturnType<typeof useInboxActions>;
