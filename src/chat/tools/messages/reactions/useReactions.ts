import { useState } from 'react';
import type { EngineClient } from '../../../../engine/client/EngineClient';
import { offlineAsFailure } from '../../../../engine/endpoints/callFeatureApi';
import { hasOwnReaction, toggleReaction } from '../../../../engine/endpoints/reactions';
import type { Message, Reaction } from '../../../../engine/records/types';
import { translate } from '../../../../i18n/translate';
import { withOwnReaction } from './withOwnReaction';

const none: Reaction[] = [];

/** The reactions of a message, with the user's own as soon as it is given. */
export function useReactions(api: EngineClient, threadId: string, message: Message) {
  const stored = message.reactions ?? none;
  const [own, setOwn] = useState<{ over: Reaction[]; reactions: Reaction[] } | null>(null);
  const [isSaving, setIsSaving] = useState(false);
  const [error, setError] = useState<string | null>(null);
  // What the engine tells later about this message is newer.
  const reactions = own?.over === stored ? own.reactions : stored;

  async function toggle(emoji: string): Promise<void> {
    if (isSaving) return;
    const isOn = !hasOwnReaction(reactions, emoji);
    const show = (shown: Reaction[]) => setOwn({ over: stored, reactions: shown });
    setIsSaving(true);
    setError(null);
    show(withOwnReaction(reactions, emoji, isOn));
    const result = await offlineAsFailure(toggleReaction(api, threadId, message.id, emoji, isOn));
    setIsSaving(false);
    if (!result.ok) {
      show(reactions);
      setError(
        result.status === 0
          ? translate('Нет связи с Tolva.')
          : translate('Реакция не сохранена: {value0}', { value0: result.error.slice(0, 120) }),
      );
    } else if (result.value.reactions.length > 0 || !isOn) {
      show(result.value.reactions);
    }
  }

  return { reactions, isSaving, error, toggle };
}
