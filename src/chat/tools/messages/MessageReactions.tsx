import { ThumbsDown, ThumbsUp } from 'lucide-react';
import { hasOwnReaction, QUICK_REACTIONS } from '../../../engine/endpoints/reactions';
import type { Message } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { preventFocusLoss } from '../../../shell/kit/preventFocusLoss';
import { supportsEmoji } from '../../../shell/kit/supportsEmoji';
import { useFocusAfterBusy } from '../../../shell/kit/useFocusAfterBusy';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { useReactions } from './reactions/useReactions';

export interface MessageReactionsProps {
  message: Message;
  threadId: string;
}

export function MessageReactions({ message, threadId }: MessageReactionsProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { reactions, isSaving, error, toggle } = useReactions(engine.api, threadId, message);
  const block = useFocusAfterBusy(isSaving);
  const labels = [t('Полезный ответ'), t('Плохой ответ')];
  const icons = [ThumbsUp, ThumbsDown];
  return (
    <span ref={block} className="reactions-r12" data-reactions-r12={message.id}>
      {QUICK_REACTIONS.map((emoji, at) => {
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
