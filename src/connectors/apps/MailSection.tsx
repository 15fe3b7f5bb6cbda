/*
 * Lists the connected mailboxes with their state and lets the user add, test and refresh them. The
 * mailbox data and the load error come from the workspace store, while operations run through an
 * action passed in by the parent, whose `running` name locks the buttons and places the spinner.
 * The add form opens within the panel and works on field values held here.
 */
import { Mail, Plus } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { EmailState } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { Panel } from '../../shell/kit/Panel';
import { Pill } from '../../shell/kit/Pill';
import { RefreshButton } from '../../shell/kit/RefreshButton';
import { Row } from '../../shell/kit/Row';
import { Spinner } from '../../shell/kit/Spinner';
import type { Action } from '../../shell/kit/useAction';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { MailAccountForm } from './mailbox/MailAccountForm';
import { emptyMailbox } from './mailbox/mailboxFields';

export function MailSection({ action }: { action: Action }) {
  const { t } = useI18n();
  const { workspaceStore } = useWorkspace();
  // Missing until the first response. The empty state needs a loaded list of length 0, so it is
  // not offered while the loading text is.
  const email = useStore(workspaceStore, (state) => state.email);
  const error = useStore(workspaceStore, (state) => state.emailError);
  const [isFormOpen, setFormOpen] = useState(false);
  // Held here rather than in the form, because the form is unmounted when it closes and its own
  // state would be lost.
  const [fields, setFields] = useState(emptyMailbox);
  const isBusy = action.running !== null;

  // Without `void` the arrow function would return the promise, and React accepts only a cleanup
  // function or undefined.
  useEffect(() => void workspaceStore.loadEmail(), [workspaceStore]);

  // `loadEmail` is passed bare, so it must work without `this`. Going through the action gives the
  // refresh a success message, which the panel's retry does not have.
  const refresh = () =>
    action.run('mail-refresh', workspaceStore.loadEmail, t('Состояние почты обновлено.'));
  return (
    <Panel
      className="apps-section"
      head={{
        isSection: true,
        title: t('Почта · IMAP / SMTP'),
        description: t('Движок проверит подключение; после отправки пароль скрыт.'),
        action: (
          <div className="apps-section__actions">
            <RefreshButton
              isIconOnly
              label={t('Обновить почту')}
              disabled={isBusy}
              onRefresh={refresh}
            />
            <Button
              size="sm"
              disabled={isBusy}
              aria-expanded={isFormOpen}
              onClick={() => {
                // Drops the message of the previous operation, so that it is not read as the
                // result of the form.
                action.clear();
                setFormOpen(!isFormOpen);
              }}
            >
              <Plus size={14} aria-hidden="true" />
              {t('Добавить ящик')}
            </Button>
          </div>
        ),
      }}
      tools={
        isFormOpen && (
          <MailAccountForm
            fields={fields}
            setFields={setFields}
            action={action}
            onClose={() => setFormOpen(false)}
          />
        )
      }
      error={error}
      onRetry={() => workspaceStore.loadEmail()}
      loading={!email && t('Загружаем состояние почты')}
      empty={
        email?.accounts.length === 0 && (
          <EmptyState
            compact
            icon={<Mail />}
            title={t('Почтовые ящики не подключены')}
            description={t(
              'Укажите адрес и пароль приложения. Для своего сервера задайте IMAP и SMTP.',
            )}
          />
        )
      }
    >
      <ul className="rows">
        {email?.accounts.map((account) => (
          <MailAccountRow key={account.address} account={account} action={action} />
        ))}
      </ul>
    </Panel>
  );
}

interface MailAccountRowProps {
  account: EmailState['accounts'][number];
  action: Action;
}

function MailAccountRow({ account, action }: MailAccountRowProps) {
  const { t } = useI18n();
  const { workspaceStore } = useWorkspace();
  const { address, state, incoming, outgoing, error } = account;
  // The address makes the name differ from row to row: the spinner turns in the row being tested,
  // while the check button of each row is disabled.
  const actionKey = `mail-test:${address}`;
  // A state other than `connected` is shown as the store's own word, in a warning tone.
  const isConnected = state === 'connected';
  const check = () =>
    action.run(actionKey, () => workspaceStore.testEmail(address), t('Почта проверена.'));
  return (
    <Row
      as="li"
      isMultiline
      mark={<Mail aria-hidden="true" />}
      title={<strong>{address}</strong>}
      note={
        (incoming ? `IMAP: ${incoming}` : t('Проверяем IMAP')) +
        (outgoing ? ` · SMTP: ${outgoing}` : '')
      }
      facts={error && <span className="form-error">{error}</span>}
      end={
        <Pill tone={isConnected ? 'success' : 'warning'}>
          {isConnected ? t('Подключено') : state}
        </Pill>
      }
      actions={
        <Button
          size="sm"
          aria-label={`${t('mig.check')}: ${address}`}
          disabled={action.running !== null}
          onClick={check}
        >
          {action.running === actionKey && <Spinner />}
          {t('mig.check')}
        </Button>
      }
    />
  );
}
