/*
 * Lets the user connect GitHub by device sign-in or with a token, check the state and sign out.
 * The GitHub state in the store chooses the controls: sign-out when connected, confirm and cancel
 * while a sign-in is under way, and the two ways in otherwise. Operations go through a shared
 * action, which names the one that is running and takes the success message; while it is busy,
 * their buttons are disabled. The device path is to start, confirm on GitHub and then check, after
 * which the store's new state redraws the section.
 */
import { type FormEvent, useEffect, useState } from 'react';
import type { GithubState } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Panel } from '../../shell/kit/Panel';
import { Pill } from '../../shell/kit/Pill';
import { RefreshButton } from '../../shell/kit/RefreshButton';
import { Row } from '../../shell/kit/Row';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import type { Action } from '../../shell/kit/useAction';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { ConnectionMiniIcon } from './ConnectionMiniIcon';

export function GithubSection({ action }: { action: Action }) {
  const { t } = useI18n();
  const { workspaceStore } = useWorkspace();
  const github = useStore(workspaceStore, (state) => state.github);
  const error = useStore(workspaceStore, (state) => state.githubError);

  // `void` makes the effect return nothing; React would take a returned promise for a cleanup
  // function.
  useEffect(() => void workspaceStore.loadGithub(), [workspaceStore]);

  // Unlike the load on mount, a check asked for by the user passes `true`. Retry calls it
  // directly, while the refresh button wraps it in the action and so reports success.
  const check = () => workspaceStore.loadGithub(true);
  return (
    <Panel
      className="apps-section"
      head={{
        isSection: true,
        title: 'GitHub',
        description: t(
          'Вход с устройства или токен только на запись. Сохранённые токены не показываются.',
        ),
        action: (
          <RefreshButton
            isIconOnly
            label={t('Проверить GitHub')}
            disabled={action.running !== null}
            onRefresh={() => action.run('github-check', check, t('Состояние GitHub обновлено.'))}
          />
        ),
      }}
      error={error}
      onRetry={check}
      loading={!github && t('Загружаем состояние GitHub')}
    >
      {github && <GithubAccount github={github} action={action} />}
    </Panel>
  );
}

interface GithubAccountProps {
  github: GithubState;
  action: Action;
}

function GithubAccount({ github, action }: GithubAccountProps) {
  const { t } = useI18n();
  const { workspaceStore } = useWorkspace();
  // Opening the token form is not enough to show it: it is drawn only while the account is not
  // connected.
  const [isTokenOpen, setTokenOpen] = useState(false);
  const { connected, installing, login, state, error } = github;
  // The action comes from the parent, so other work that runs through it disables these buttons
  // too.
  const isBusy = action.running !== null;

  // `connected` outranks `installing`. Without a login name, the title falls back to a translated
  // word for connected.
  const title = connected
    ? t('GitHub · {value0}', { value0: login ?? t('подключён') })
    : installing
      ? t('Ждём подтверждения на GitHub')
      : t('GitHub не подключён');
  // The name does three jobs: it is the React key, it is compared with `action.running` for the
  // spinner, and `github-start` selects the primary style. The refresh button in the header also
  // runs as `github-check`, so the confirm button shows a spinner then as well.
  const renderActionButton = (
    name: string,
    label: string,
    success: string,
    task: () => Promise<unknown>,
  ) => (
    <Button
      key={name}
      size="sm"
      variant={name === 'github-start' ? 'primary' : 'secondary'}
      disabled={isBusy}
      onClick={() => action.run(name, task, success)}
    >
      {action.running === name && <Spinner />}
      {label}
    </Button>
  );
  // The methods are taken off the store and some are later called bare, so they must work without
  // `this`.
  const { startGithub, loadGithub, cancelGithub, signOutGithub } = workspaceStore;
  return (
    <div className="rows">
      <Row
        isMultiline
        mark={<ConnectionMiniIcon id="github" size={20} />}
        title={<strong>{title}</strong>}
        note={
          error ?? (connected ? t('Подключение подтверждено.') : t('Разрешения не запрашивались.'))
        }
        end={
          <Pill tone={connected ? 'success' : 'muted'}>{connected ? t('Подключено') : state}</Pill>
        }
      >
        {connected ? (
          renderActionButton(
            'github-out',
            t('Выйти из GitHub'),
            t('GitHub отключён от этого Tolva.'),
            signOutGithub,
          )
        ) : installing ? (
          <>
            {renderActionButton(
              'github-check',
              t('Я подтверждаю'),
              t('Состояние устройства обновлено.'),
              () => loadGithub(true),
            )}
            {renderActionButton(
              'github-cancel',
              t('Отменить'),
              t('Запрос на вход отменён.'),
              cancelGithub,
            )}
          </>
        ) : (
          <>
            {renderActionButton(
              'github-start',
              t('Войти с устройства'),
              t('Код устройства получен. Подтвердите вход на GitHub.'),
              startGithub,
            )}
            <Button
              size="sm"
              disabled={isBusy}
              aria-expanded={isTokenOpen}
              onClick={() => setTokenOpen(!isTokenOpen)}
            >
              {t('Использовать токен')}
            </Button>
          </>
        )}
        {installing && <DeviceCode github={github} />}
        {isTokenOpen && !connected && (
          <TokenForm action={action} onClose={() => setTokenOpen(false)} />
        )}
      </Row>
    </div>
  );
}

/**
 * The link is drawn only when the state holds a verification address; the code element is drawn
 * regardless. `rel` keeps the opened page from reaching this window and from receiving the
 * referrer.
 */
function DeviceCode({ github: { userCode, verificationUrl } }: { github: GithubState }) {
  const { t } = useI18n();
  return (
    <div className="apps-device-code">
      <span>{t('Код устройства')}</span>
      <code>{userCode}</code>
      {verificationUrl && (
        <a
          className="button button--primary button--sm"
          href={verificationUrl}
          target="_blank"
          rel="noopener noreferrer"
        >
          {t('Открыть GitHub')}
        </a>
      )}
      <small>{t('Код относится только к GitHub. Не вводите его на других сайтах.')}</small>
    </div>
  );
}

/**
 * The token lives in this component's state, so it is discarded when the form is unmounted.
 */
function TokenForm({ action, onClose }: { action: Action; onClose: () => void }) {
  const { t } = useI18n();
  const { workspaceStore } = useWorkspace();
  const [token, setToken] = useState('');
  const canSend = action.running === null && token !== '';
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    // A form can be submitted without a click on its button, so the handler repeats the button's
    // condition.
    if (!canSend) return;
    const isAccepted = await action.run(
      'github-token',
      () => workspaceStore.githubToken(token),
      t('Токен принят и скрыт.'),
    );
    // A failed attempt leaves the form open with the token still in it for another try.
    if (isAccepted) onClose();
  };
  return (
    <form className="apps-form" onSubmit={submit}>
      <TextField
        label={t('Токен GitHub')}
        type="password"
        required
        autoComplete="off"
        value={token}
        onChange={(event) => setToken(event.target.value)}
      />
      <div className="apps-form__actions">
        <Button variant="primary" type="submit" disabled={!canSend}>
          {action.running === 'github-token' && <Spinner />}
          {t('Сохранить токен')}
        </Button>
      </div>
    </form>
  );
}
