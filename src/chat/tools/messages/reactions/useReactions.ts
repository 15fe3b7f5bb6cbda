/*
 * Shows a message's reactions and lets the user toggle one without waiting for the engine. A
 * toggle stores a local list, sends the change, then shows the engine's list or, on failure, the
 * list from before the click. The local list is tied to the stored array it was made from, so a
 * new array on the message replaces it.
 */
import { useState } from 'react';
import type { EngineClient } from '../../../../engine/client/EngineClient';
import { offlineAsFailure } from '../../../../engine/endpoints/callFeatureApi';
import { hasOwnReaction, toggleReaction } from '../../../../engine/endpoints/reactions';
import type { Message, Reaction } from '../../../../engine/records/types';
import { translate } from '../../../../i18n/translate';
import { withOwnReaction } from './withOwnReaction';

/**
 * One shared array, because the hook compares by identity. A new empty array at each render would
 * drop the local list at once.
 */
const noReactions: Reaction[] = [];

/** The reactions of a message. The user's own reaction appears before the engine has stored it. */
export function useReactions(api: EngineClient, threadId: string, message: Message) {
  const stored = message.reactions ?? noReactions;
  const [optimistic, setOptimistic] = useState<{ over: Reaction[]; reactions: Reaction[] } | null>(
    null,
  );
  const [isSaving, setIsSaving] = useState(false);
  const [error, setError] = useState<string | null>(null);
  // The local reactions only count until the engine sends new ones.
  const reactions = optimistic?.over === stored ? optimistic.reactions : stored;

  async function toggle(emoji: string): Promise<void> {
    if (isSaving) return;
    const isOn = !hasOwnReaction(reactions, emoji);
    const showReactions = (shown: Reaction[]) => setOptimistic({ over: stored, reactions: shown });
    setIsSaving(true);
    setError(null);
    showReactions(withOwnReaction(reactions, emoji, isOn));
    const result = await offlineAsFailure(toggleReaction(api, threadId, message.id, emoji, isOn));
    setIsSaving(false);
    if (!result.ok) {
      showReactions(reactions);
      setError(
        result.status === 0
          ? translate('Нет связи с Tolva.')
          : translate('Реакция не сохранена: {value0}', { value0: result.error.slice(0, 120) }),
      );
    } else if (result.value.reactions.length > 0 || !isOn) {
      // An empty list after adding is ignored and the local one stays. After a removal, empty is a
      // valid result.
      showReactions(result.value.reactions);
    }
  }

  return { reactions, isSaving, error, toggle };
}
