import { useEffect, useEffectEvent, useState } from 'react';
import { effectiveApprovalMode } from '../../../engine/computerGuards';
import {
  type AllowedAction,
  disallowAction,
  getAllowedActions,
} from '../../../engine/endpoints/allowedActions';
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

const keyOf = ({ allowKey, threadId }: AllowedAction) => `${allowKey} ${threadId}`;

/** What the user has allowed this bot for longer than once, each to be taken back. */
export function AllowedActions({ botId }: { botId: string }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { api } = engine;
  const mayAll = useStore(engine, ({ bots }) => {
    const bot = bots.find(({ id }) => id === botId);
    return bot !== undefined && effectiveApprovalMode(bot) === 'full';
  });
  const [allowed, setAllowed] = useState<AllowedAction[] | null>(null);
  const isLent = useIsLent(botId);
  const { running, run, error } = useAction();
  const list = useListFocus<HTMLDivElement>(running !== null, '.r18-row');

  const load = async () => setAllowed(await getAllowedActions(api, botId));
  const begin = useEffectEvent(() => run('load', load));
  useEffect(() => void begin(), []);

  const takeBack = (action: AllowedAction) =>
    run(keyOf(action), async () => {
      await disallowAction(api, botId, action);
      await load();
    });

  return (
    <div ref={list} className="surface-section" tabIndex={-1} data-allowed-actions="">
      <SettingsGroup title={t('Разрешено без вопросов')}>
        {mayAll && (
          <SettingsRow
            label={isLent ? t('Режим без вопросов') : t('Полный доступ')}
            sub={
              isLent
                ? t('Он включён: бот не спрашивает о том, что ему уже открыто.')
                : t('Он включён: бот ни о чём не спрашивает.')
            }
          />
        )}
        {allowed?.map((action) => (
          <SettingsRow
            key={keyOf(action)}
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
                onClick={() => takeBack(action)}
              >
                {running === keyOf(action) && <Spinner />}
                {t('Снова спрашивать')}
              </Button>
            }
          />
        ))}
        {allowed?.length === 0 && !mayAll && (
          <SettingsRow
            label={t('Пока ничего')}
            sub={t('Здесь появится то, что вы разрешите в чате не один раз, а надолго.')}
          />
        )}
        {!allowed && !error && <Skeleton label={t('Загружаем разрешения')} lines={2} />}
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
