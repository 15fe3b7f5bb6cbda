/*
 * Shows the automations screen: limits, a search, the routines grouped by bot, and sections for
 * cron schedules, webhooks and app triggers. Opening it loads routines, plan usage and caps into
 * the shared stores; the parts read the results from there, so a reload needs no props. The screen
 * itself holds only the search text and the routine being edited. Rows and create buttons set the
 * latter, which opens the editor window, and both closing and saving clear it.
 */
import { ArrowLeft, CalendarClock, Plus, Search, SearchX, X } from 'lucide-react';
import { useEffect, useId, useMemo, useState } from 'react';
import type { Routine } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { IconButton } from '../../shell/kit/IconButton';
import { Panel } from '../../shell/kit/Panel';
import { Pill } from '../../shell/kit/Pill';
import { RefreshButton } from '../../shell/kit/RefreshButton';
import { RevealWhenLoaded } from '../../shell/kit/RevealWhenLoaded';
import { useStore } from '../../shell/kit/useStore';
import { refuseOnLimitedDevice } from '../../shell/screens/missingRights';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { CronSection } from './cron/CronSection';
import { hasArchivedBot, isRoutineActive } from './isRoutineActive';
import { groupRoutinesByBot } from './screen/groupRoutines';
import { LimitsBanner } from './screen/LimitsBanner';
import { RoutineRow } from './screen/RoutineRow';
import { AppTriggersSection } from './triggers/AppTriggersSection';
import { WebhooksSection } from './triggers/WebhooksSection';
import './AutomationsScreen.css';

/** Loads the routines and limits, and returns a function that reloads them. */
function useReload(): (isFresh: boolean) => Promise<unknown> {
  const { engine, settingsStore } = useWorkspace();
  // The function must keep its identity between renders: the effect below depends on it and would
  // otherwise load everything again after each render. The flag reaches only the plan usage;
  // routines and caps are requested the same way in both cases.
  const reload = useMemo(
    () => (isFresh: boolean) =>
      Promise.all([
        engine.loadSection('routines'),
        settingsStore.loadPlanUsage(isFresh),
        settingsStore.loadCaps(),
      ]),
    [engine, settingsStore],
  );
  // The void makes the effect return nothing. React would take a returned promise for a cleanup
  // function.
  useEffect(() => void reload(false), [reload]);
  return reload;
}

interface RoutineSearchProps {
  value: string;
  onChange: (value: string) => void;
}

/**
 * A controlled field: the text lives in the screen, and the clear button, shown only when there is
 * text, sets it to the empty string.
 */
function RoutineSearch({ value, onChange }: RoutineSearchProps) {
  const { t } = useI18n();
  const label = t('Поиск автоматизаций');
  return (
    <div className="auto578-search">
      <Search className="auto578-search__icon" aria-hidden="true" />
      <input
        className="text-input"
        data-search578=""
        placeholder={label}
        aria-label={label}
        value={value}
        onChange={(event) => onChange(event.target.value)}
      />
      {value !== '' && (
        <IconButton label={t('Очистить поиск')} onClick={() => onChange('')}>
          <X size={15} aria-hidden="true" />
        </IconButton>
      )}
    </div>
  );
}

/**
 * Reads routines and bots from the store and takes only the search text from the screen, so a
 * change in either store list regroups the rows.
 */
function RoutineGroups({ query, onEdit }: { query: string; onEdit: (routine: Routine) => void }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const routines = useStore(engine, (state) => state.routines);
  const bots = useStore(engine, (state) => state.allBots);
  // Translated outside the memo and listed among its dependencies, so the groups are rebuilt when
  // the label changes with the language.
  const noBotLabel = t('Без бота');
  const groups = useMemo(
    () => groupRoutinesByBot(routines, bots, query, noBotLabel),
    [routines, bots, query, noBotLabel],
  );
  // The screen gives the panel a separate empty state for having no routines, so this one explains
  // a search that matched nothing.
  if (groups.length === 0) {
    return (
      <EmptyState
        compact
        icon={<SearchX />}
        title={t('Ничего не найдено')}
        description={t('Поиск идёт по названию, описанию и имени бота.')}
      />
    );
  }
  // All routines of a group share one bot, so a single check on the group's botId serves both the
  // heading and each row.
  return groups.map((group) => (
    <section key={group.botId} className="auto578-group" data-group578={group.botName}>
      <h3>
        {group.botName}
        <span>{` · ${group.routines.length} `}</span>
        {hasArchivedBot(group, bots) && <Pill tone="muted">{t('В архиве')}</Pill>}
      </h3>
      <ul className="rows">
        {group.routines.map((routine) => (
          <RoutineRow
            key={routine.id}
            routine={routine}
            isBotArchived={hasArchivedBot(group, bots)}
            onEdit={onEdit}
          />
        ))}
      </ul>
    </section>
  ));
}

/** Lists the routines of all bots, and the webhooks and app triggers of the current bot. */
export function AutomationsScreen({ onBack }: { onBack: () => void }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const reload = useReload();
  const titleId = useId();
  const [query, setQuery] = useState('');
  // Null means that the editor is closed, 'new' opens it empty, and a routine opens it for
  // editing. The editor itself receives null for a new routine.
  const [edited, setEdited] = useState<Routine | 'new' | null>(null);
  // The selected bot, or the first one. New automations belong to it.
  const botId = useStore(engine, ({ selection, bots }) => selection?.botId ?? bots[0]?.id);
  const isRefreshing = useStore(engine, (state) => state.refreshing);
  const error = useStore(engine, (state) => state.sectionErrors.routines);
  // Tells "not loaded yet" from "no routines": both have a count of 0, but the header may name
  // numbers only in the second case.
  const isLoaded = useStore(engine, (state) => state.loadedSections.routines);
  const routineCount = useStore(engine, (state) => state.routines.length);
  // Needs all bots, not just the routines: an enabled routine whose bot is archived is not active.
  // With one such routine the header reads 0 of 1.
  const activeCount = useStore(
    engine,
    ({ routines, allBots }) =>
      routines.filter((routine) => isRoutineActive(routine, allBots)).length,
  );
  const close = () => setEdited(null);

  // Used in two places that exclude each other: the header when there are routines, the empty
  // state when there are none. Without a bot there is nobody to own a new routine, so no button
  // appears. On a limited device the refusal returns true, and the editor stays closed.
  const renderCreateButton = () =>
    botId && (
      <Button
        variant="primary"
        size="sm"
        onClick={() => refuseOnLimitedDevice(engine) || setEdited('new')}
      >
        <Plus size={15} aria-hidden="true" />
        {t('Создать рутину')}
      </Button>
    );
  // Until the routines are loaded, a non-breaking space holds the line under the title, so the
  // header does not jump when the count arrives. The panel's error, loading and empty states cover
  // the routine groups only; the sections after it stay usable if routines fail to load. Retry
  // there reloads just the routines, while the refresh button reloads the limits too and asks for
  // fresh usage.
  return (
    <section className="auto578" data-automations578="" aria-labelledby={titleId}>
      <header className="auto578-head">
        <IconButton className="auto578-back" label={t('Назад в чат')} onClick={() => onBack()}>
          <ArrowLeft aria-hidden="true" />
        </IconButton>
        <div className="auto578-head__title">
          <h2 id={titleId}>
            <CalendarClock aria-hidden="true" />
            {t('Автоматизации')}
          </h2>
          <small>
            {isLoaded
              ? t('{value0} активных из {value1}', { value0: activeCount, value1: routineCount })
              : '\u00a0'}
          </small>
        </div>
        {routineCount > 0 && renderCreateButton()}
        <RefreshButton
          aria-label={t('Обновить')}
          title={t('Обновить')}
          disabled={isRefreshing}
          isLoading={isRefreshing}
          onRefresh={() => reload(true)}
        >
          <span className="auto578-hide-sm">{t('Обновить')}</span>
        </RefreshButton>
      </header>
      <RevealWhenLoaded className="auto578-body">
        <LimitsBanner />
        <RoutineSearch value={query} onChange={setQuery} />
        <div className="auto578-scroll">
          <Panel
            error={error}
            onRetry={() => engine.loadSection('routines')}
            loading={!isLoaded && t('Загружаем…')}
            empty={
              routineCount === 0 && (
                <EmptyState
                  icon={<CalendarClock />}
                  title={t('Автоматизаций пока нет')}
                  description={
                    <>
                      <span>
                        {t(
                          'Рутина — это работа, которую бот делает сам: каждое утро, по понедельникам или один раз.',
                        )}
                      </span>{' '}
                      <span>{t('Здесь появятся автоматизации, созданные в Tolva.')}</span>
                    </>
                  }
                  action={renderCreateButton()}
                />
              )
            }
          >
            <RoutineGroups query={query} onEdit={setEdited} />
          </Panel>
          <div className="auto590" data-auto590="">
            <CronSection botId={botId} />
            <WebhooksSection botId={botId ?? ''} />
            <AppTriggersSection botId={botId ?? ''} />
          </div>
        </div>
      </RevealWhenLoaded>
      {edited && botId && (
        <Screen
          name="RoutineEditorModal"
          as="window"
          onClose={close}
          props={{
            routine: edited === 'new' ? null : edited,
            botId,
            onClose: close,
            onSaved: close,
          }}
        />
      )}
    </section>
  );
}
