import { Check, ChevronRight, Inbox, ShieldCheck } from 'lucide-react';
import type { InboxItem } from '../../../engine/records/workspaceTypes';
import { formatDateTime } from '../../../engine/storageFormat';
import { useI18n } from '../../../i18n/I18nProvider';
import { Spinner } from '../../kit/Spinner';
import { useStore } from '../../kit/useStore';
import { useWorkspace } from '../../screens/useWorkspace';
import { findApproval } from './usePhoneInbox';

interface InboxRowProps {
  item: InboxItem;
  isBusy: boolean;
  /** Some item is being worked on. */
  isLocked: boolean;
  onOpen: (item: InboxItem) => void;
  onDone: (item: InboxItem) => void;
}

export function InboxRow({ item, isBusy, isLocked, onOpen, onDone }: InboxRowProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const botName = useStore(
    engine,
    (state) => state.bots.find(({ id }) => id === item.origin?.botId)?.name,
  );
  const isApproval = findApproval(item) !== null;
  const Icon = isApproval ? ShieldCheck : Inbox;
  const origin = item.origin && (botName ?? t('Бот'));
  return (
    <li className="mobile-inbox-r17f__item" data-mobile-inbox-item-r17f={item.id}>
      <button
        type="button"
        className={item.read ? 'mobile-inbox-w1__row' : 'mobile-inbox-w1__row is-unread'}
        data-mobile-inbox-row={item.id}
        data-mobile-inbox-c9={isApproval ? 'true' : undefined}
        disabled={isLocked || (!isApproval && !item.origin)}
        onClick={() => onOpen(item)}
      >
        <Icon aria-hidden="true" />
        <span className="mobile-inbox-w1__words">
          <strong>{item.title}</strong>
          {item.text && <span>{item.text}</span>}
          <small>{[formatDateTime(item.at), origin].filter(Boolean).join(' · ')}</small>
        </span>
        {isBusy ? <Spinner /> : <ChevronRight size={16} aria-hidden="true" />}
      </button>
      <button
        type="button"
        className="mobile-inbox-r17f__done"
        data-mobile-inbox-done-r17f={item.id}
        title={t('Готово')}
        aria-label={`${t('Готово')} · ${item.title}`}
        disabled={isLocked}
        onClick={() => onDone(item)}
      >
        <Check size={16} aria-hidden="true" />
        {t('Готово')}
      </button>
    </li>
  );
}
