/*
 * Renders one inbox item as a list row with two actions: pressing the row opens the item, and a
 * separate button finishes it. The row keeps no state of its own. Its parent passes in which item
 * is busy and whether the inbox is locked, and carries out both actions.
 */
import { Check, ChevronRight, Inbox, ShieldCheck } from 'lucide-react';
import { toPlainText } from '../../../engine/plainText';
import type { InboxItem } from '../../../engine/records/workspaceTypes';
import { formatDateTime } from '../../../engine/storageFormat';
import { useI18n } from '../../../i18n/I18nProvider';
import { Row } from '../../kit/Row';
import { useStore } from '../../kit/useStore';
import { useWorkspace } from '../../screens/useWorkspace';
import { findApproval } from './usePhoneInbox';

interface InboxRowProps {
  item: InboxItem;
  isBusy: boolean;
  /** Whether any item of the inbox is being processed. */
  isLocked: boolean;
  onOpen: (item: InboxItem) => void;
  onDone: (item: InboxItem) => void;
}

export function InboxRow({ item, isBusy, isLocked, onOpen, onDone }: InboxRowProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // Undefined when the item has no origin or its bot is no longer in the list.
  const botName = useStore(
    engine,
    (state) => state.bots.find(({ id }) => id === item.origin?.botId)?.name,
  );
  // An approval can be opened without an origin or a room, so this also decides below whether the
  // row can be pressed.
  const isApproval = findApproval(item) !== null;
  // A room title wins over the bot. An origin whose bot is not found gets the general word for a
  // bot; with neither, the place is empty and the filter below drops it together with its
  // separator.
  const place = item.room?.title ?? (item.origin && (botName ?? t('Бот')));
  return (
    <Row
      as="li"
      className="mobile-inbox-r17f__item"
      data-mobile-inbox-item-r17f={item.id}
      isMultiline
      isBusy={isBusy}
      press={{
        className: item.read ? 'mobile-inbox-w1__row' : 'mobile-inbox-w1__row is-unread',
        ...{ 'data-mobile-inbox-row': item.id },
        ...(isApproval && { 'data-mobile-inbox-c9': 'true' }),
        disabled: isLocked || !(isApproval || item.origin || item.room),
        onClick: () => onOpen(item),
      }}
      mark={isApproval ? <ShieldCheck /> : <Inbox />}
      title={<strong>{item.title}</strong>}
      note={toPlainText(item.text)}
      facts={[formatDateTime(item.at), place].filter(Boolean).join(' · ')}
      end={<ChevronRight size={16} />}
      actions={
        item.waitsFor !== 'approval' && (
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
        )
      }
    />
  );
}
