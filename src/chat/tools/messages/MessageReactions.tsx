/*
 * Shows the quick reactions of a message as toggle buttons, followed by any other reactions and
 * the last error. A click computes the new list locally and displays it while the request runs,
 * and the buttons stay disabled until it ends. The result then replaces the local list, or the
 * previous list comes back with an error. Local lists are tied to the stored list they were made
 * from, so new data from the engine takes over by itself.
 */
import { ThumbsDown, ThumbsUp } from 'lucide-react';
import { useState } from 'react';
import type { EngineClient } from '../../../engine/client/EngineClient';
import { offlineAsFailure } from '../../../engine/endpoints/callFeatureApi';
import {
  hasOwnReaction,
  QUICK_REACTIONS,
  toggleReaction,
} from '../../../engine/endpoints/reactions';
import type { Message, Reaction } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { translate } from '../../../i18n/translate';
import { preventFocusLoss } from '../../../shell/kit/preventFocusLoss';
import { supportsEmoji } from '../../../shell/kit/supportsEmoji';
import { useFocusAfterBusy } from '../../../shell/kit/useFocusAfterBusy';
import { useWorkspace } from '../../../shell/screens/useWorkspace';

/**
 * Asks the engine's own rule about a list of one, so this code needs no list of the names that
 * stand for the user.
 */
const isOwn = (reaction: Reaction) => hasOwnReaction([reaction], reaction.emoji);

/**
 * Returns the reactions with the user's own one added or removed. Each user has one reaction at
 * most.
 */
function withOwnReaction(reactions: Reaction[], emoji: string, isOn: boolean): Reaction[] {
  // Adding drops every reaction of the user first, so thumbs down replaces thumbs up. Removing
  // drops only the user's reaction with this emoji. Reactions of other people pass in both cases.
  const rest = reactions.filter((one) => !isOwn(one) || (!isOn && one.emoji !== emoji));
  return isOn ? [...rest, { emoji, by: 'user' }] : rest;
}

/**
 * Must be one shared array, because the local reactions are matched to the stored list by
 * identity. A new empty array on each render would never match, and the first reaction to a
 * message would not show early.
 */
const noReactions: Reaction[] = [];

/** The reactions of a message. The user's own reaction appears before the engine has stored it. */
function useReactions(api: EngineClient, threadId: string, message: Message) {
  const stored = message.reactions ?? noReactions;
  const [optimistic, setOptimistic] = useState<{ over: Reaction[]; reactions: Reaction[] } | null>(
    null,
  );
  const [isSaving, setIsSaving] = useState(false);
  const [error, setError] = useState<string | null>(null);
  // The local reactions only count until the engine sends new ones.
  const reactions = optimistic?.over === stored ? optimistic.reactions : stored;

  async function toggle(emoji: string): Promise<void> {
    // Only one request may run at a time, since a failure restores the list from before this
    // click.
    if (isSaving) return;
    const isOn = !hasOwnReaction(reactions, emoji);
    // Keeps the stored list from the time of the click. If the engine sends a new list during the
    // request, whatever is set here afterwards no longer matches and is ignored.
    const showReactions = (shown: Reaction[]) => setOptimistic({ over: stored, reactions: shown });
    setIsSaving(true);
    setError(null);
    showReactions(withOwnReaction(reactions, emoji, isOn));
    // Failures must arrive as a result here. An exception would skip the next line and leave the
    // buttons disabled.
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
      // An empty list after adding does not contain the new reaction, so the local one stays.
      // After a removal an empty list is a valid answer.
      showReactions(result.value.reactions);
    }
  }

  return { reactions, isSaving, error, toggle };
}

export interface MessageReactionsProps {
  message: Message;
  threadId: string;
}

export function MessageReactions({ message, threadId }: MessageReactionsProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { reactions, isSaving, error, toggle } = useReactions(engine.api, threadId, message);
  // Disabled buttons can lose the keyboard focus, so the hook gets the saving state and the
  // element around the buttons.
  const block = useFocusAfterBusy(isSaving);
  // Labels and icons are matched to the quick reactions by position, so all three lists must keep
  // the same order.
  const labels = [t('Полезный ответ'), t('Плохой ответ')];
  const icons = [ThumbsUp, ThumbsDown];
  return (
    <span ref={block} className="reactions-r12" data-reactions-r12={message.id}>
      {QUICK_REACTIONS.map((emoji, at) => {
        // The number is shown from two upwards. A single reaction only changes the style of the
        // button.
        const count = reactions.filter((one) => one.emoji === emoji).length;
        const isOn = hasOwnReaction(reactions, emoji);
        const Icon = icons[at] ?? ThumbsUp;
        const className = [
          'msg-r17c__btn',
          'reactions-r12__btn',
          isOn && 'is-on',
          count > 0 && 'is-given',
        ];
        return (
          <button
            key={emoji}
            type="button"
            className={className.filter(Boolean).join(' ')}
            data-reaction-r12={emoji}
            aria-pressed={isOn}
            aria-label={labels[at]}
            title={labels[at]}
            disabled={isSaving}
            onMouseDown={preventFocusLoss}
            onClick={() => toggle(emoji)}
          >
            {supportsEmoji() ? (
              <span aria-hidden="true">{emoji}</span>
            ) : (
              <Icon aria-hidden="true" fill={isOn ? 'currentColor' : 'none'} />
            )}
            {count > 1 && count}
          </button>
        );
      })}
      {reactions
        .filter(({ emoji }) => !QUICK_REACTIONS.includes(emoji))
        .map(({ emoji, by, name }) => (
          <span key={`${by} ${emoji}`} className="reactions-r12__other" title={name ?? by}>
            {emoji}
          </span>
        ))}
      {error && (
        <span className="reactions-r12__error" role="alert">
          {error}
        </span>
      )}
    </span>
  );
}
