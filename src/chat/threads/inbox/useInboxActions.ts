/*
 * Provides the actions of the inbox and their shared state. Each one goes through run, which notes
 * its name, clears the old error and resets the name at the end, whether the work succeeded or
 * not.
 */
import { useState } from 'react';
import { engineErrorText } from '../../../engine/errorTexts';
import type { InboxAction, InboxItem } from '../../../engine/records/workspaceTypes';
import { translate } from '../../../i18n/translate';
import type { EngineState } from '../../../shell/engineState/types';
import type { WorkspaceStore } from '../../../shell/stores/types';

/** What is being done: an entry's id while it opens, its id and the mark it gets, or "all". */
type Running = string | null;

/** What can be done in the inbox, one thing at a time. */
export function useInboxActions(engine: EngineState, wave: WorkspaceStore, onClose: () => void) {
  const [running, setRunning] = useState<Running>(null);
  const [error, setError] = useState<string | null>(null);

  async function run(name: string, work: () => Promise<void>): Promise<void> {
    setRunning(name);
    setError(null);
    try {
      // Without await, a rejected promise would bypass the catch block.
      await work();
    } catch (failure) {
      setError(engineErrorText(failure));
    } finally {
      setRunning(null);
    }
  }

  return {
    running,
    error,
    // The suffix keeps marking apart from opening: "a:done" differs from the bare id "a".
    mark: ({ id }: InboxItem, action: InboxAction) =>
      run(`${id}:${action}`, () => wave.markInbox(id, action)),
    readAll: () => run('all', wave.markAllInboxRead),
    open: ({ id, origin, read }: InboxItem) =>
      run(id, async () => {
        if (!origin) return;
        const { botId, threadId } = origin;
        if (!(await engine.openSearchResult({ type: 'message', botId, threadId }))) {
          setError(translate('Этот бот или диалог больше недоступен'));
          return;
        }
        // Reached only once the thread is open. If marking fails, the error is shown and onClose
        // is not called.
        if (!read) await wave.markInbox(id, 'read');
        onClose();
      }),
  };
}

export type InboxActions = ReturnType<typeof useInboxActions>;
