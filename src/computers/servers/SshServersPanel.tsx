/*
 * Lets the user add, check, edit, archive and restore SSH servers. The data, the requests and the
 * running action come from `useSshServers`, while this component decides which form is open and
 * where the focus goes. The parent owns the state of the form for adding, and the panel remembers
 * the id of an edited server, with at most one form shown at a time. When a check yields an
 * unconfirmed host key, the dialog appears, and accepting repeats the check with that fingerprint.
 */
import { Server } from 'lucide-react';
import { Fragment, useLayoutEffect, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { RefreshButton } from '../../shell/kit/RefreshButton';
import { Row } from '../../shell/kit/Row';
import { Skeleton } from '../../shell/kit/Skeleton';
import { Spinner } from '../../shell/kit/Spinner';
import { useListFocus } from '../../shell/kit/useListFocus';
import { HostKeyDialog } from './HostKeyDialog';
import { ServerFormView } from './ServerFormView';
import type { VpsServer } from './serversApi';
import { methodTexts, statusTexts } from './serverTexts';
import { useSshServers } from './useSshServers';
import '../shared/computers.css';
import './servers.css';

interface SshServersPanelProps {
  /**
   * Refers to the form for adding only. Editing is local to the panel, but it asks the parent to
   * close this form first.
   */
  formOpen: boolean;
  onFormOpen: (isOpen: boolean) => void;
  /** Called after each change, because other lists may show the same servers. */
  onChanged?: () => void;
}

/** The user's own servers, which Tolva reaches by SSH. */
export function SshServersPanel({ formOpen, onFormOpen, onChanged }: SshServersPanelProps) {
  const { t } = useI18n();
  const list = useSshServers(onChanged);
  // `servers` is empty of value until the list has loaded, which shows the skeleton instead of the
  // hint for an empty list.
  const { servers, archived, key, notice } = list;
  // Holds the id and not the server, so the form does not hang on to an outdated record.
  const [editedId, setEditedId] = useState<string | null>(null);
  // Looked up on each render: if the server was archived or has vanished from the list, this
  // becomes null and its form closes without further code. An open form for adding takes
  // precedence. The id is also the `key` of the form, so changing from one server to another
  // discards the typed values.
  const edited = (!formOpen && servers?.find(({ id }) => id === editedId)) || null;
  // Resets both kinds of form, whichever is open. Saving receives it as a callback, and cancelling
  // calls it after moving the focus.
  const close = () => {
    setEditedId(null);
    onFormOpen(false);
  };
  const panel = useListFocus<HTMLDivElement>(list.busy !== null);
  // Returns the focus to the button that opened the form. This happens before `close`, while the
  // focused element still exists; if the form went first, the focus would drop to the page body.
  // If the row currently shows its archive question, there is no edit button to find and the focus
  // is left alone.
  const cancel = () => {
    const openerSelector = edited
      ? `[data-vps-server="${edited.id}"] [data-vps-edit]`
      : '[data-vps-add]';
    panel.current?.querySelector<HTMLElement>(openerSelector)?.focus();
    close();
  };
  // Focuses the panel if the focused element was removed, such as a confirmation or the last row.
  useLayoutEffect(() => {
    // Browsers report the body as the active element once the focused one has been removed. The
    // check requires a notice, so it does not grab the focus on an ordinary first render, and it
    // leaves an open host key dialog alone because that focuses its own button. An element that
    // still has the focus is not disturbed either.
    const isLost = notice && !key && document.activeElement === document.body;
    // The panel can take the focus because of its `tabIndex` of -1, which keeps it out of the tab
    // order. Scrolling is prevented so the page does not jump.
    if (isLost) panel.current?.focus({ preventScroll: true });
  }, [notice, key, panel]);
  return (
    <div ref={panel} className="t21-part" tabIndex={-1} data-vps83="">
      <header className="vps-bar">
        <h4>{t('SSH-серверы')}</h4>
        <RefreshButton onRefresh={list.load} />
        <Button
          size="sm"
          variant="primary"
          aria-expanded={formOpen}
          data-vps-add=""
          onClick={() => {
            // Forgets the edited server, otherwise its form would come back as soon as the form
            // for adding is closed.
            setEditedId(null);
            onFormOpen(!formOpen);
          }}
        >
          {t('Добавить сервер')}
        </Button>
      </header>
      {list.hasWarning && (
        <p role="status">
          {t(
            'Список серверов сейчас недоступен. Добавление и проверка заработают, когда ответит VPS-сервис.',
          )}
        </p>
      )}
      {!servers && <Skeleton label={t('Загружаем серверы')} lines={2} />}
      {servers?.length === 0 && !formOpen && (
        <p className="t21-hint" data-vps-empty="">
          {t(
            'SSH-серверов пока нет. Добавьте первый — Tolva сначала покажет отпечаток ключа хоста для подтверждения.',
          )}
        </p>
      )}
      {servers && servers.length > 0 && (
        <ul className="rows">
          {servers.map((server) => (
            <ServerRow
              key={server.id}
              server={server}
              list={list}
              onEdit={() => {
                // Needed because `edited` stays null as long as the form for adding is open.
                onFormOpen(false);
                setEditedId(server.id);
              }}
            />
          ))}
        </ul>
      )}
      {key && (
        <HostKeyDialog
          hostKey={key}
          isBusy={list.busy?.startsWith('test:') ?? false}
          onReject={list.rejectKey}
          onTrust={() => list.test(key.server, key.fingerprint)}
        />
      )}
      {(formOpen || edited) && (
        <ServerFormView
          key={edited?.id}
          server={edited}
          isBusy={list.busy === 'add'}
          onSave={(form) => list.save(form, edited, close)}
          onCancel={cancel}
        />
      )}
      {notice && (
        <p
          className={`vps-notice is-${notice.tone}`}
          role={notice.tone === 'error' ? 'alert' : 'status'}
          data-vps-notice={notice.tone}
        >
          {notice.text}
        </p>
      )}
      {archived.length > 0 && (
        <details className="vps-archived" data-vps-archived="">
          <summary>{`${t('В архиве')}: ${archived.length}`}</summary>
          <div className="rows">
            {archived.map((server) => (
              <Row
                key={server.id}
                title={<strong>{server.label}</strong>}
                note={formatServerAddress(server)}
                actions={
                  <Button size="sm" data-vps-restore="" onClick={() => list.restore(server)}>
                    {list.busy === `restore:${server.id}` && <Spinner />}
                    {t('Вернуть')}
                  </Button>
                }
              />
            ))}
          </div>
        </details>
      )}
    </div>
  );
}

interface ServerRowProps {
  server: VpsServer;
  /**
   * The complete result of the hook, since a row needs the actions as well as `busy`.
   */
  list: ReturnType<typeof useSshServers>;
  onEdit: () => void;
}

const formatServerAddress = ({ username, host, port }: VpsServer) => `${username}@${host}:${port}`;

/**
 * A server that was never checked is neutral. Both failed sign-in and an unreachable host count as
 * danger.
 */
const getStatusTone = (status: VpsServer['status']) =>
  status === 'reachable' ? 'success' : status === 'untested' ? 'muted' : 'danger';

/**
 * Shows one active server with its actions. The archive button does not archive at once but swaps
 * the buttons of the row for a question, and only the confirmation there calls the list.
 */
function ServerRow({ server, list, onEdit }: ServerRowProps) {
  const { t } = useI18n();
  // Null means the question has not been opened yet, and differs from "closed" only in the focus:
  // after cancelling, the archive button takes it back, whereas a row that has just appeared must
  // not pull it away from elsewhere.
  const [confirmation, setConfirmation] = useState<'open' | 'closed' | null>(null);
  const { id, label, authType, status } = server;
  const { hostKeyFingerprint, problem } = server;
  // `busy` names the action and the server, such as "test:s", so the spinner appears only in the
  // row concerned and other rows keep their check button enabled.
  const isTesting = list.busy === `test:${id}`;
  return (
    <Row
      as="li"
      className="t21-row"
      data-vps-server={id}
      data-vps-status={status}
      isMultiline
      mark={<Server aria-hidden="true" />}
      title={<strong>{label}</strong>}
      aside={<Pill tone={getStatusTone(status)}>{t(statusTexts[status])}</Pill>}
      note={`${formatServerAddress(server)} · ${t(methodTexts[authType])}`}
      facts={
        hostKeyFingerprint && (
          <span title={hostKeyFingerprint} translate="no">
            {hostKeyFingerprint}
          </span>
        )
      }
      actions={
        confirmation === 'open' ? (
          // Without the key, React would reuse the previous buttons for the confirmation, and
          // `autoFocus` would have no effect.
          <Fragment key="question">
            <Button
              size="sm"
              variant="danger"
              data-vps-archive-confirm=""
              onClick={() => list.archive(server)}
            >
              {list.busy === `archive:${id}` && <Spinner />}
              {t('В архив')}
            </Button>
            <Button size="sm" variant="ghost" autoFocus onClick={() => setConfirmation('closed')}>
              {t('Отмена')}
            </Button>
          </Fragment>
        ) : (
          <>
            <Button
              size="sm"
              disabled={isTesting}
              data-vps-test=""
              onClick={() => list.test(server)}
            >
              {isTesting && <Spinner />}
              {t('mig.check')}
            </Button>
            <Button size="sm" variant="ghost" data-vps-edit="" onClick={onEdit}>
              {t('Изменить')}
            </Button>
            <Button
              size="sm"
              variant="ghost"
              autoFocus={confirmation === 'closed'}
              data-vps-archive=""
              onClick={() => setConfirmation('open')}
            >
              {t('В архив…')}
            </Button>
          </>
        )
      }
    >
      {problem && <span className="vps-problem">{problem}</span>}
    </Row>
  );
}
