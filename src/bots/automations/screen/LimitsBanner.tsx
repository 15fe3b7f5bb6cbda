/*
 * Draws one line for each usage limit that has been reached, and nothing while there is none. Plan
 * usage and caps come from the settings store, bots and instances from the engine;
 * listLimitReached turns them into the limits.
 */
import { Gauge } from 'lucide-react';
import { useMemo } from 'react';
import { resetTimeText } from '../../../engine/resetTimeText';
import { useI18n } from '../../../i18n/I18nProvider';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { listLimitReached } from './limits';

/** Shows the usage limits that delay scheduled runs, and when they reset. */
export function LimitsBanner() {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  const bots = useStore(engine, (state) => state.allBots);
  const instances = useStore(engine, (state) => state.instances);
  const planUsage = useStore(settingsStore, (state) => state.planUsage);
  const caps = useStore(settingsStore, (state) => state.caps);
  // Worked out again only when one of the three inputs changes. Until caps are there, an empty
  // list takes their place.
  const limits = useMemo(
    () => listLimitReached(planUsage, caps?.caps ?? [], instances),
    [planUsage, caps, instances],
  );
  // Has to stay below the hooks, which React needs to run in the same order on every render.
  if (limits.length === 0) return null;
  // For a cap, provider holds 'server' or the id of a bot. An id that matches no bot is shown as
  // it is.
  const getProviderName = (provider: string) =>
    provider === 'server'
      ? t('сервера')
      : (bots.find(({ id }) => id === provider)?.name ?? provider);
  return (
    <div className="auto578-limits" role="status" data-limits578="">
      {limits.map(({ id, kind, provider, resetsAt }) => (
        <p key={id}>
          <Gauge aria-hidden="true" />
          <span>
            {kind === 'cap'
              ? t('Лимит расходов {value0}: достигнут', { value0: getProviderName(provider) })
              : t('Провайдер {value0}: достигнут лимит', { value0: provider })}
            {` · ${resetTimeText(resetsAt)}`}
          </span>
        </p>
      ))}
      <p>{t('Запуски по расписанию подождут сброса лимита.')}</p>
    </div>
  );
}
