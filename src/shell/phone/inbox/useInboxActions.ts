/*
 * Opens and finishes inbox items while keeping the id of the busy item and the last error for the
 * view. Work on a thread or a finished item passes through run, which handles both states;
 * approvals are sent out as a window event instead.
 */
import { useState } from 'react';
import { engineErrorText } from '../../../engine/errorTexts';
import type { InboxItem } from '../../../engine/records/workspaceTypes';
import { translate } from '../../../i18n/translate';
import type { EngineState } from '../../engineState/types';
import type { WorkspaceStore } from '../../stores/types';
import { slots } from './slots';

/**
 * While the slot is empty, no item counts as an approval.
 */
export const findApproval = (item: InboxItem): string | null =>
  slots.c9IntentFromInboxItem?.(item, document.location.href) ?? null;

/** What can be done with an item of the inbox, one thing at a time. */
export function useInboxActions(engine: EngineState, wave: WorkspaceStore, onOpenChat: () => void) {
  const [busyId, setBusyId] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);

  // Failures end up as error text, so the returned promise does not reject and callers need not
  // catch.
  async function run(item: InboxItem, work: () => Promise<void>): Promise<void> {
    setError(null);
    setBusyId(item.id);
    try {
      await work();
    } catch (failure) {
      setError(engineErrorText(failure));
    } finally {
      setBusyId(null);
    }
  }

  async function openOrigin(item: InboxItem, origin: NonNullable<InboxItem['origin']>) {
    const { botId, threadId } = origin;
    if (!(await engine.openSearchResult({ type: 'message', botId, threadId }))) {
      setError(translate('Этот бот или диалог больше недоступен'));
      return;
    }
    // Marking comes before the switch to the chat: if it fails, run shows the error and the inbox
    // stays in view.
    if (!item.read) await wave.markInbox(item.id, 'read');
    onOpenChat();
  }

  return {
    busyId,
    error,
    open(item: InboxItem): void {
      const intentId = findApproval(item);
      const { origin } = item;
      if (intentId) {
        // This path skips run, so it clears the old error itself.
        setError(null);
        window.dispatchEvent(new CustomEvent('tolva:c9-approve', { detail: { intentId } }));
        // The approval is what matters; the next load of the inbox tells whether it was marked.
        if (!item.read) wave.markInbox(item.id, 'read').catch(() => {});
      } else if (origin) run(item, () => openOrigin(item, origin));
    },
    finish: (item: InboxItem) => run(item, () => wave.markInbox(item.id, 'done')),
  };
}
