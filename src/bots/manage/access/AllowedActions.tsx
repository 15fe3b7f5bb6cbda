/*
 * Loads the standing permissions of one bot and shows each as a row with a button that revokes it.
 * Loading and revoking both go through the same useAction, so its running key disables the buttons
 * and its error appears below the list. After a revocation the list is fetched again instead of
 * being edited locally, so the rows show what the engine last returned.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { effectiveApprovalMode } from '../../../engine/computerGuards';
import {
  type AllowedAction,
  disallowAction,
  getAllowedActions,
} from '../../../engine/endpoints/alwaysAllowed';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { SettingsGroup } from '../../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../../shell/kit/SettingsRow';
import { Skeleton } from '../../../shell/kit/Skeleton';
import { Spinner } from '../../../shell/kit/Spinner';
import { useAction } from '../../../shell/kit/useAction';
import { useListFocus } from '../../../shell/kit/useListFocus';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { useIsLent } from './useIsLent';

/**
 * The same action can be allowed in all chats, with an empty threadId, and also in a single chat.
 * The thread is therefore part of the key, which identifies both the row and the running
 * revocation.
 */
const getActionKey = ({ allowKey, threadId }: AllowedAction) => `${allowKey} ${threadId}`;

/** Lists the actions that the bot may repeat without asking, and lets the user revoke them. */
export function AllowedActions({ botId }: { botId: string }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { api } = engine;
  // A bot that is not in the engine's list counts as one without full access.
  const hasFullAccess = useStore(engine, ({ bots }) => {
    const bot = bots.find(({ id }) => id === botId);
    return bot !== undefined && effectiveApprovalMode(bot) === 'full';
  });
  // Null means that nothing has been loaded yet and shows the skeleton; an empty array means that
  // nothing is allowed.
  const [allowedActions, setAllowed] = useState<AllowedAction[] | null>(null);
  const isLent = useIsLent(botId);
  const { running, run, error } = useAction();
  const list = useListFocus<HTMLDivElement>(running !== null, '.r18-row');

  const load = async () => setAllowed(await getAllowedActions(api, botId));
  // The effect runs once per mount, so a new botId alone does not reload the list. BotAccessPanel
  // mounts a new instance for each bot by means of its key.
  const loadInitially = useEffectEvent(() => run('load', load));
  useEffect(() => void loadInitially(), []);

  // If the engine rejects the revocation, load does not run and the row stays in place. Both steps
  // share one run, so the buttons stay disabled until the new list has arrived.
  const revoke = (action: AllowedAction) =>
    run(getActionKey(action), async () => {
      await disallowAction(api, botId, action);
      await load();
    });

  // The row for full access replaces the hint for an empty list, because the bot then asks for
  // nothing even without single permissions. An error hides the skeleton and offers to load again.
  return (
    <div ref={list} className="surface-section" tabIndex={-1} data-allowed-actions="">
      <SettingsGroup title={t('Разрешено без вопросов')}>
        {hasFullAccess && (
          <SettingsRow
            label={isLent ? t('Режим без вопросов') : t('Полный доступ')}
            sub={
              isLent
                ? t('Он включён: бот не спрашивает о том, что ему уже открыто.')
                : t('Он включён: бот ни о чём не спрашивает.')
            }
          />
        )}
        {allowedActions?.map((action) => (
          <SettingsRow
            key={getActionKey(action)}
            label={<span className="allowed-action">{action.scope}</span>}
            sub={
              action.threadId
                ? t('Только в чате «{value0}»', { value0: action.threadTitle })
                : t('Во всех чатах')
            }
            trailing={
              <Button
                size="sm"
                aria-label={t('Снова спрашивать: {value0}', { value0: action.scope })}
                disabled={running !== null}
                onClick={() => revoke(action)}
              >
                {running === getActionKey(action) && <Spinner />}
                {t('Снова спрашивать')}
              </Button>
            }
          />
        ))}
        {allowedActions?.length === 0 && !hasFullAccess && (
          <SettingsRow
            label={t('Пока ничего')}
            sub={t('Здесь появится то, что вы разрешите в чате не один раз, а надолго.')}
          />
        )}
        {!allowedActions && !error && <Skeleton label={t('Загружаем разрешения')} lines={2} />}
      </SettingsGroup>
      {error && (
        <p role="alert">
          {error}
          <Button size="sm" onClick={() => run('load', load)}>
            {t('Повторить')}
          </Button>
        </p>
      )}
    </div>
  );
}
