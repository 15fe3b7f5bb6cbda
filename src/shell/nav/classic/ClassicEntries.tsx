/*
 * Draws the sidebar buttons for the inbox, the automations and the updates. The parent supplies
 * what a click does, and each button takes its own mark from a workspace store: a count, an active
 * state or a dot. They keep no state of their own, so a mark changes when its store does.
 */
import { CalendarClock, Inbox, Newspaper } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import { CountBadge } from '../../kit/CountBadge';
import { useStore } from '../../kit/useStore';
import { useWorkspace } from '../../screens/useWorkspace';
import { RunsDot } from '../sidebar/RunsDot';

/** Opens the inbox with everything that waits for the user. */
export function WaitingEntry({ onClick }: { onClick: () => void }) {
  const { t } = useI18n();
  const { workspaceStore } = useWorkspace();
  // At zero the badge is left out, but the button stays, so the inbox can be opened when nothing
  // is waiting.
  const count = useStore(workspaceStore, (state) => state.inboxCount);
  // The extra arrow function keeps the click event from reaching a callback that is declared
  // without parameters.
  return (
    <button type="button" className="sidebar-entry sidebar-inbox" onClick={() => onClick()}>
      <Inbox aria-hidden="true" />
      <span>{t('Ждёт вас')}</span>
      {count > 0 && (
        <CountBadge
          className="sidebar-entry__count"
          value={count}
          role="img"
          aria-label={t('непрочитанных: {value0}', { value0: count })}
        />
      )}
    </button>
  );
}

export function AutomationsEntry({ onClick }: { onClick: () => void }) {
  const { t } = useI18n();
  const { navigation } = useWorkspace();
  // While the automations are on the stage, the button is marked for the eye by a class and for
  // screen readers by aria-current.
  const isOpen = useStore(navigation, (state) => state.stageView === 'automations');
  return (
    <button
      type="button"
      className={`sidebar-entry sidebar-auto578${isOpen ? ' is-active' : ''}`}
      data-sidebar-auto578=""
      aria-current={isOpen ? 'page' : undefined}
      onClick={() => onClick()}
    >
      <CalendarClock aria-hidden="true" />
      <span>{t('Автоматизации')}</span>
      <RunsDot className="sidebar-entry__dot" />
    </button>
  );
}

export function UpdatesEntry({ onClick }: { onClick: () => void }) {
  const { t } = useI18n();
  const { reports } = useWorkspace();
  // A missing report and a missing status both become null, which then reads as no update
  // available.
  const update = useStore(reports, (state) => state.updates?.status ?? null);
  const isAvailable = update?.updateAvailable ?? false;
  // Everything except "routine" is treated as critical, including a missing severity. Without an
  // available update the severity has no effect.
  const isCritical = isAvailable && update?.severity !== 'routine';
  // The dot has no text, so this wording goes into the label of the button. It is used just when
  // an update is available.
  const news = isCritical
    ? t('Обновления: важное обновление безопасности')
    : t('Обновления: есть новая версия');
  return (
    <button
      type="button"
      className="sidebar-entry sidebar-updates-473"
      aria-label={isAvailable ? news : t('Открыть обновления')}
      onClick={() => onClick()}
    >
      <Newspaper aria-hidden="true" />
      <span>{t('Обновления')}</span>
      {isAvailable && (
        <span className={isCritical ? 'sidebar-entry__dot is-critical' : 'sidebar-entry__dot'} />
      )}
    </button>
  );
}
