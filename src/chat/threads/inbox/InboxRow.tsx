/*
 * Renders one inbox entry with its state, text, time, place and up to three buttons. The item
 * decides which buttons exist, and the shared actions object decides whether they can be pressed.
 */
import { ArrowRight, Bell, Check } from 'lucide-react';
import { toPlainText } from '../../../engine/plainText';
import type { InboxItem } from '../../../engine/records/workspaceTypes';
import { formatDateTime } from '../../../engine/storageFormat';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Pill } from '../../../shell/kit/Pill';
import { Row } from '../../../shell/kit/Row';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import type { InboxActions } from '../../../shell/stores/useInboxActions';

interface InboxRowProps {
  item: InboxItem;
  actions: InboxActions;
}

/**
 * Done wins over read, so a finished entry shows the check mark even if it was never read.
 */
function StatusMark({ read, done }: InboxItem) {
  if (done) return <Check aria-hidden="true" />;
  return read ? <span className="inbox-row__dot" /> : <Bell aria-hidden="true" />;
}

export function InboxRow({ item, actions }: InboxRowProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { id, title, text, at, read, done, origin, room, waitsFor } = item;
  // Undefined if the entry has no origin or its bot is not in the engine's list.
  const botName = useStore(
    engine,
    (state) => state.bots.find((bot) => bot.id === origin?.botId)?.name,
  );
  const { running, mark, open } = actions;
  // An action on any entry locks this row too. Only the row whose id equals running changes its
  // label to show that it is being opened.
  const isLocked = running !== null;
  // A room's title comes before the bot's name, and an unknown bot gets a general name. With
  // neither room nor origin the place is undefined and is filtered out of the facts, so no
  // separator is left behind the time.
  const place = room?.title ?? (origin && (botName ?? t('Бот')));
  // Opening needs an origin or a room and an unfinished entry. Entries that wait for approval have
  // no button to finish them, while the read mark can be switched on every entry.
  return (
    <Row
      as="li"
      className={`inbox-row${read ? '' : ' is-unread'}${done ? ' is-done' : ''}`}
      isMultiline
      mark={
        <span className="inbox-row__mark">
          <StatusMark {...item} />
        </span>
      }
      title={<h3>{title}</h3>}
      aside={
        <>
          {!read && <Pill tone="brass">{t('Новая запись')}</Pill>}
          {done && <Pill tone="success">{t('Готово')}</Pill>}
        </>
      }
      note={toPlainText(text)}
      facts={[formatDateTime(at), place].filter(Boolean).join(' · ')}
    >
      {(origin ?? room) && !done && (
        <Button size="sm" disabled={isLocked} onClick={() => open(item)}>
          {running === id ? t('Открываем…') : t('Открыть')}
          <ArrowRight size={14} aria-hidden="true" />
        </Button>
      )}
      <Button
        variant="ghost"
        size="sm"
        disabled={isLocked}
        onClick={() => mark(item, read ? 'unread' : 'read')}
      >
        {read ? t('Не прочитано') : t('Прочитано')}
      </Button>
      {!done && waitsFor !== 'approval' && (
        <Button variant="ghost" size="sm" disabled={isLocked} onClick={() => mark(item, 'done')}>
          <Check size={14} aria-hidden="true" />
          {t('Готово')}
        </Button>
      )}
    </Row>
  );
}
