/*
 * Merges the tool steps and messages held in the store with permission decisions fetched from the
 * engine, and shows them as rows grouped by day. The store's data needs no request here, so its
 * rows can appear while the decisions are loading or after that request has failed. A refresh
 * signal from elsewhere repeats only the request for decisions.
 */
import { useEffect, useMemo, useState } from 'react';
import {
  type ActivityDayGroup,
  type ActivityEvent,
  decisionsToActivityEvents,
  earlierStepsToActivityEvents,
  filterActivityEvents,
  groupByDay,
  isMainThreadOf,
  nameDecisions,
  toolStepsToActivityEvents,
} from '../../chat/activity/timeline';
import { getDecisions579 } from '../../engine/endpoints/cards';
import { formatTime } from '../../i18n/formatTime';
import { useI18n } from '../../i18n/I18nProvider';
import { translate } from '../../i18n/translate';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { ActivityRow } from './ActivityRow';
import { onRefreshActivity } from './refreshActivity';
import './ActivityTab.css';

type Phase = 'loading' | 'ready' | 'error';

/** Loads the log of the bot's permission decisions, and reloads it on request. */
function useDecisions(botId: string) {
  const { engine } = useWorkspace();
  const [decisions, setDecisions] = useState<ActivityEvent[]>([]);
  const [phase, setPhase] = useState<Phase>('loading');
  // The number itself means nothing; raising it makes the loading effect run again.
  const [refreshCount, setRefreshCount] = useState(0);
  // The subscription returns its own removal, which React calls on unmount. The updater form needs
  // no current count, so subscribing once is enough.
  useEffect(() => onRefreshActivity(() => setRefreshCount((count) => count + 1)), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another bot or a new `refreshCount` loads again
  useEffect(() => {
    const controller = new AbortController();
    // After a first success the phase stays ready during a reload, so an empty list does not flash
    // the spinner. After an error it returns to loading, which also takes the error message away.
    setPhase((now) => (now === 'ready' ? now : 'loading'));
    // The request carries no bot id. The bot is applied later, when the events are filtered.
    getDecisions579(engine.api, 200, controller.signal).then(
      (response) => {
        // A response may already have arrived when the effect is cleaned up, so the signal is
        // checked again here. Otherwise an outdated answer could replace the newer one.
        if (controller.signal.aborted) return;
        setDecisions(decisionsToActivityEvents(response));
        setPhase('ready');
      },
      () => controller.signal.aborted || setPhase('error'),
    );
    // Runs before each reload and on unmount, so at most one request counts at a time.
    return () => controller.abort();
  }, [engine, botId, refreshCount]);
  return { decisions, phase };
}

function formatDayLabel({ label, date }: ActivityDayGroup['day']): string {
  if (label === 'today') return translate('Сегодня');
  if (label === 'yesterday') return translate('Вчера');
  return formatTime(date, { day: 'numeric', month: 'long' });
}

/**
 * Lists the tools that the bot has used in this thread and the permissions that it has requested.
 */
export function ActivityTab() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const selection = useStore(engine, (state) => state.selection);
  const bot = useStore(engine, (state) => state.selectedBot);
  const steps = useStore(engine, (state) => state.selectedToolSteps);
  const messages = useStore(engine, (state) => state.selectedMessages);
  // Without a selection both ids are empty texts, so the code below needs no null checks.
  const { botId = '', threadId = '' } = selection ?? {};
  const { decisions, phase } = useDecisions(botId);
  // Holds one event id, so opening a row closes the other. An id, unlike a position, still points
  // to the same event when a reload adds rows above it.
  const [expanded, setExpanded] = useState<string | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: `t` is new on each day and in another time zone
  const days = useMemo(() => {
    const events = [
      ...toolStepsToActivityEvents(steps, threadId, botId),
      ...earlierStepsToActivityEvents(messages, steps, threadId, botId),
      ...nameDecisions(decisions, messages),
    ];
    // The thread counts as the main one only once the bot is known.
    const isMain = bot !== null && isMainThreadOf(bot, threadId);
    // Filtering comes before grouping, because the markup below takes an empty list of days to
    // mean that there is nothing to show.
    return groupByDay(filterActivityEvents(events, botId, bot?.name, threadId, isMain));
  }, [steps, messages, decisions, bot, botId, threadId, t]);

  return (
    <section
      className="act579"
      aria-label={t('Активность')}
      data-act579-phase={phase}
      data-act579-thread={threadId}
    >
      <p className="act579-intro">
        {t(
          'Каждый инструмент, который использовал {value0}, и каждое разрешение, которое он запрашивал (сначала новые)',
          { value0: bot?.name || t('Бот') },
        )}
      </p>
      {phase === 'error' && (
        <p role="status">{t('Разрешения не загрузились — показаны шаги из этого чата.')}</p>
      )}
      {days.length === 0 &&
        (phase === 'loading' ? (
          <Spinner label={t('Загрузка активности…')} />
        ) : (
          <p>{t('Пока пусто — здесь появятся инструменты и разрешения этого бота.')}</p>
        ))}
      {days.map(({ day, rows }) => (
        <section key={day.key} className="act579-day">
          <h3>{formatDayLabel(day)}</h3>
          <ul>
            {rows.map((event) => (
              <ActivityRow
                key={event.id}
                event={event}
                isExpanded={event.id === expanded}
                onToggle={() => setExpanded(event.id === expanded ? null : event.id)}
              />
            ))}
          </ul>
        </section>
      ))}
    </section>
  );
}
