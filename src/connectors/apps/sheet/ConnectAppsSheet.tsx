/*
 * Shows the sheet in which a user finds services, connects them and switches them off.
 * `useAppRows` derives the rows from the engine, settings and workspace stores, and `findAppRows`
 * narrows them by tab and search text. Clicks on most rows go to `useAppConnect`, while the
 * mailbox row opens a form in place and submits through its own action. Successful changes return
 * through the stores, which rebuilds the rows, so the sheet never edits a row's status itself.
 */
import { Plus } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { engineErrorText } from '../../../engine/errorTexts';
import { onPageEvent } from '../../../engine/pageEvents';
import { asRecord } from '../../../engine/records/coerce';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { IconTile } from '../../../shell/kit/IconTile';
import { Pill } from '../../../shell/kit/Pill';
import { RevealWhenLoaded } from '../../../shell/kit/RevealWhenLoaded';
import { Row } from '../../../shell/kit/Row';
import { SearchField } from '../../../shell/kit/SearchField';
import { SheetLayer } from '../../../shell/kit/SheetLayer';
import { SheetTopBar } from '../../../shell/kit/SheetTopBar';
import { Tabs } from '../../../shell/kit/Tabs';
import { useAction } from '../../../shell/kit/useAction';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { useAggregatorCatalog, useAggregatorHealth } from '../../catalog/useAggregators';
import { NEW_SERVER, openServer } from '../../mcp/openServer';
import { type AppSheetItem, buildAppRows } from '../buildAppRows';
import { MailboxForm } from '../mailbox/MailboxForm';
import { connectedMailboxes, emptyMailbox, type MailboxPayload } from '../mailbox/mailboxFields';
import { AppRow } from './AppRow';
import {
  findAppRows,
  listTabs,
  NEW_SERVER_TEXTS,
  offersNewServer,
  type SheetTab,
} from './sheetTabs';
import { useAppConnect } from './useAppConnect';
import './ConnectAppsSheet.css';

interface ConnectAppsSheetProps {
  onClose: () => void;
  /** Replaces this sheet with the full catalogue. */
  onClassic: () => void;
}

/**
 * Subscribes to each store by a selector and rebuilds the rows when one of the selected values
 * changes. `connectedMailboxes` runs inside the memo, so the dependency is the stored `email`
 * value and not a derived list.
 */
function useAppRows(): AppSheetItem[] {
  const { language } = useI18n();
  const { engine, settingsStore, workspaceStore } = useWorkspace();
  const connections = useStore(engine, (state) => state.connections);
  const servers = useStore(settingsStore, (state) => state.mcpServers);
  const email = useStore(workspaceStore, (state) => state.email);
  const catalog = useAggregatorCatalog();
  const health = useAggregatorHealth();
  // biome-ignore lint/correctness/useExhaustiveDependencies: `catalog` and `health` report that the list of apps has changed
  return useMemo(
    () => buildAppRows({ connections, servers, language, mailboxes: connectedMailboxes(email) }),
    [connections, servers, language, email, catalog, health],
  );
}

/** Opens the settings page that adds MCP servers. */
function NewServerRow() {
  const { t } = useI18n();
  const { callbacks } = useWorkspace();
  // Used for both the title and the button's accessible name, which tells this "add" button apart
  // from others.
  const name = t(NEW_SERVER_TEXTS.name);
  return (
    <Row
      as="li"
      className="app-row"
      mark={
        <IconTile color="#475569">
          <Plus />
        </IconTile>
      }
      title={<strong>{name}</strong>}
      note={t(NEW_SERVER_TEXTS.hint)}
      actions={
        <Button
          size="sm"
          className="app-row__action app-row__action--connect"
          aria-label={`${t('Добавить')}: ${name}`}
          onClick={() => openServer(callbacks.onOpenSettings, NEW_SERVER)}
        >
          {t('Добавить')}
        </Button>
      }
    />
  );
}

/** Lists all services that are connected or available, each with one button. */
export function ConnectAppsSheet({ onClose, onClassic }: ConnectAppsSheetProps) {
  const { t, language } = useI18n();
  const { engine, settingsStore, workspaceStore } = useWorkspace();
  const rows = useAppRows();
  // One hook instance serves all rows, which is what limits the sheet to one sign-in at a time.
  const { connectingId, error, notice, setNotice, notifyEnabled, start, turnOff } =
    useAppConnect(onClassic);
  const [isMailboxOpen, setMailboxOpen] = useState(false);
  // Kept here and not in the form, because the form unmounts when it is closed. What was typed is
  // still there when it opens again.
  const [mailbox, setMailbox] = useState(emptyMailbox);
  // Converts a failure of the mailbox action to the text that the form shows. The pattern lists
  // "ё" separately because it lies outside the range а-я. With English chosen, "Неверный пароль"
  // is replaced by the general text, while "Invalid credentials" is shown unchanged.
  const addAction = useAction((failure) => {
    const text = engineErrorText(failure);
    // Mail servers may respond in Russian. English users get a general error text instead.
    return language === 'en' && /[а-яё]/i.test(text)
      ? t('Движок не смог подключить этот ящик. Проверьте пароль приложения и серверы.')
      : text;
  });
  const [tab, setTab] = useState<SheetTab>('all');
  const [search, setSearch] = useState('');

  // Requests the three sources that `useAppRows` reads. The results are not used here: they arrive
  // through the store subscriptions, so rows can appear in steps.
  useEffect(() => {
    void engine.loadSection('connections');
    void settingsStore.loadMcpServers();
    void workspaceStore.loadEmail();
  }, [engine, settingsStore, workspaceStore]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the first `notifyEnabled` can be kept, because it only sets the notice
  useEffect(
    () =>
      onPageEvent('tolva:oauth-auto-on-seq64', (detail) => {
        const { id, name } = asRecord(detail);
        // Falls back from name to id when the name is null or undefined: a detail of `{ id:
        // 'notion' }` announces "notion".
        notifyEnabled(String(name ?? id ?? ''));
      }),
    [],
  );

  // Does not use the sign-in lock of `useAppConnect`, so a mailbox can be submitted while a
  // sign-in is running.
  const addMailbox = (payload: MailboxPayload) =>
    addAction.run('mailbox', async () => {
      // Must come before the notice. If it rejects, the notice is skipped and `addAction.error`
      // carries the text to the form.
      await workspaceStore.addEmailAccount(payload);
      setNotice(t('Почта {value0} подключена.', { value0: payload.address }));
    });
  // The mailbox row toggles its form and never reaches `start`. Once connected it has no button,
  // so the toggle applies to unconnected mailboxes.
  const handleAction = (row: AppSheetItem) =>
    row.mail64 ? setMailboxOpen(!isMailboxOpen) : start(row);

  const visibleRows = findAppRows(rows, tab, search);
  // Counts all rows and not the visible ones, so the number in the top bar does not change with
  // the tab or the search.
  const connected = rows.filter(({ status }) => status === 'connected').length;
  // Counts as a result of its own: a search for "mcp" may match no service and still show the list
  // instead of the empty message.
  const hasNewServer = offersNewServer(tab, search);
  const searchLabel = t('Поиск приложений и навыков');
  // Progress and errors are matched to rows by id, so a failure appears only under the service
  // that caused it. The form also requires a status other than connected, which removes it as soon
  // as the store reports the mailbox, even though `isMailboxOpen` is still true.
  return (
    <SheetLayer
      label={t('Подключить приложения')}
      testId="connect-apps-r18"
      onClose={onClose}
      footer={
        <div className="connect-apps__search">
          <SearchField label={searchLabel} value={search} onChange={setSearch} />
        </div>
      }
    >
      <SheetTopBar
        title={t('Приложения')}
        onClose={onClose}
        right={
          <span data-r18-connected-count={connected}>
            <Pill>{t('{value0} подключено', { value0: connected })}</Pill>
          </span>
        }
      />
      <Tabs
        className="connect-apps__tabs"
        label={t('Категории')}
        tabs={listTabs(rows).map(([id, label]) => ({ id, label: t(label) }))}
        chosen={tab}
        onChoose={setTab}
        dataAttribute="data-r18-cat"
      />
      {notice && (
        <p className="connect-apps__notice" role="status" data-seq64-auto-on="">
          {notice}
        </p>
      )}
      <RevealWhenLoaded>
        {visibleRows.length === 0 && !hasNewServer ? (
          <p className="connect-apps__note">
            {search.trim()
              ? t('Ничего не найдено. Попробуйте другой запрос.')
              : t('В этой категории пока ничего нет.')}
          </p>
        ) : (
          <ul className="rows rows--plain">
            {visibleRows.map((row) => (
              <AppRow
                key={row.id}
                row={row}
                isConnecting={connectingId === row.id}
                error={error?.id === row.id ? error.text : undefined}
                onAction={handleAction}
                onTurnOff={turnOff}
              >
                {row.mail64 && isMailboxOpen && row.status !== 'connected' && (
                  <MailboxForm
                    fields={mailbox}
                    setFields={setMailbox}
                    isBusy={addAction.running !== null}
                    error={addAction.error}
                    onSubmit={addMailbox}
                    onClose={() => setMailboxOpen(false)}
                  />
                )}
              </AppRow>
            ))}
            {hasNewServer && <NewServerRow />}
          </ul>
        )}
      </RevealWhenLoaded>
      <p className="connect-apps__note">
        {t(
          'Подключение открывает защищённый мастер: OAuth и ключи — только по вашему нажатию, пароли не показываются.',
        )}
      </p>
    </SheetLayer>
  );
}
