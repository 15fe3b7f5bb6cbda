/*
 * Opens what an inbox item points to, and marks items one at a time or all together. The work goes
 * through `run` under a key, such as the item id or `all`. Opening takes the first target that
 * applies: a room, a request for access, or the chat that the item came from. `onOpened` is called
 * only after that target was announced or opened.
 */
import { useEffect } from 'react';
import { emitPageEvent } from '../../engine/pageEvents';
import type { InboxAction, InboxItem } from '../../engine/records/workspaceTypes';
import { translate } from '../../i18n/translate';
import type { EngineState } from '../engineState/types';
import { useAction } from '../kit/useAction';
import { lazyFunctions } from '../screens/lazyFunctions';
import type { WorkspaceStore } from './types';

/** Provides the actions of the inbox. While an item is opening, `running` is its id. */
export function useInboxActions(
  engine: EngineState,
  workspaceStore: WorkspaceStore,
  onOpened: () => void,
) {
  const { running, run, error, setError } = useAction();
  // `void` drops the promise, because React would take a returned value for the cleanup function.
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
          // Marked first, because opening the room counts as reading, and the item could no
          // longer be marked afterwards.
          if (!read) await workspaceStore.markInbox(id, 'read');
          const { id: roomId, messageId, tab } = room;
          emitPageEvent('tolva:r20a', { view: 'open', roomId, messageId, tab });
          onOpened();
          return;
        }
        if (waitsFor === 'access') {
          if (!read) await workspaceStore.markInbox(id, 'read');
          emitPageEvent('tolva:r19', { view: 'access', tab: 'requests' });
          onOpened();
          return;
        }
        // An item without a target stays unread, and `onOpened` is not called.
        if (!origin) return;
        const { botId, threadId, messageId } = origin;
        // Read before the first wait, so that a later change of the selection can be noticed.
        const { selection: before } = engine.get();
        if (!(await engine.openSearchResult({ type: 'message', botId, threadId }))) {
          setError(translate('Этот бот или диалог больше недоступен'));
          return;
        }
        // Marked only after the chat has opened, so that an item whose chat is gone stays unread.
        if (!read) await workspaceStore.markInbox(id, 'read');
        const { selection } = engine.get();
        // Does not leave a chat that the user has opened meanwhile.
        if (selection !== before && selection?.threadId !== threadId) return;
        onOpened();
        // Not awaited, so `run` can end before the message is shown.
        if (messageId) void lazyFunctions.showMessage(engine, { botId, threadId, id: messageId });
      }),
  };
}

export type InboxActions = ReturnType<typeof useInboxActions>;
