/*
 * Draws the button that takes the reader back to the end of the feed. It keeps no state:
 * visibility and the unread count come from the feed's position store, and a click calls the
 * feed's `pin`, which works without `this` and can therefore be passed directly.
 */
import { ArrowDown } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { CountBadge } from '../../shell/kit/CountBadge';
import { useStore } from '../../shell/kit/useStore';
import { useIsEmptyThread } from './FeedStart';
import type { FeedControl } from './feedControl';
import './JumpButton.css';

export interface JumpButtonProps {
  feed: FeedControl;
}

/** Scrolls to the newest message and shows the number of unread ones. */
export function JumpButton({ feed }: JumpButtonProps) {
  const { t } = useI18n();
  const isShown = useStore(feed.position, (state) => state.isJumpShown);
  const unseen = useStore(feed.position, (state) => state.unseenCount);
  const isEmpty = useIsEmptyThread();
  // The position store alone is not enough, because content that replaces the messages can also be
  // scrolled.
  if (!isShown || isEmpty) return null;
  const text = t('К новым сообщениям');
  return (
    <button
      type="button"
      className="chat-jump574"
      data-unseen-seq62={unseen}
      aria-label={unseen > 0 ? t('К новым сообщениям: {value0}', { value0: unseen }) : text}
      title={text}
      onClick={feed.pin}
    >
      <ArrowDown aria-hidden="true" />
      {text}
      {unseen > 0 && <CountBadge className="chat-jump574__count-seq62" value={unseen} />}
    </button>
  );
}
