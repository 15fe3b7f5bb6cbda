/*
 * Shows everything a bot remembers in five tabs and decides which bot and which note to open
 * first. `MemoryPanel` finds the bot and the note chosen in the search, and `BotMemory` holds the
 * open tab and the listing for that pair. The three tabs with notes share one listing and ask for
 * a new one after a save, while the journal and the team memory take no part in it. A failed
 * listing is reported above the tabs and leaves them usable.
 */
import { Brain, CalendarDays, FileText, History, Tags, Users } from 'lucide-react';
import { useEffect, useId, useState } from 'react';
import { offlineAsFailure } from '../../engine/endpoints/callFeatureApi';
import { getMemoryListing, type MemoryListing } from '../../engine/endpoints/memory';
import { MAIN_NOTE } from '../../engine/memoryPaths';
import { useI18n } from '../../i18n/I18nProvider';
import { translate } from '../../i18n/translate';
import { EmptyState } from '../../shell/kit/EmptyState';
import { PageTitle } from '../../shell/kit/PageTitle';
import { Tabs, tabId } from '../../shell/kit/Tabs';
import { showToast } from '../../shell/kit/ToastHost';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { foundNote } from '../../shell/stores/foundNote';
import { draftPaths, drafts } from './drafts';
import { IndexTab } from './IndexTab';
import { LogsTab } from './LogsTab';
import { MemoryJournal } from './MemoryJournal';
import { shortenReason } from './memorySaveErrorText';
import { TeamMemoryList } from './TeamMemoryList';
import { TopicsTab } from './TopicsTab';
import './memory.css';

/** Loads the list of a bot's notes. The last list stays if a reload fails. */
function useMemoryListing(botId: string) {
  const { api } = useWorkspace().engine;
  const [listing, setListing] = useState<MemoryListing | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [reloadCount, setReloadCount] = useState(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: `reloadCount` loads again
  useEffect(() => {
    // Belongs to this run of the effect alone. When the bot changes or a reload starts, the
    // cleanup turns it off, so a slow answer to an older request cannot overwrite a newer one.
    let isCurrent = true;
    void offlineAsFailure(getMemoryListing(api, botId)).then((result) => {
      if (!isCurrent) return;
      if (result.ok) setListing(result.value);
      const value0 = result.ok ? '' : shortenReason(result.error);
      setError(result.ok ? null : translate('Память недоступна: {value0}', { value0 }));
    });
    return () => {
      isCurrent = false;
    };
  }, [api, botId, reloadCount]);

  // Raising the count reruns the effect. The updater form keeps calls made in the same render from
  // being lost.
  return { listing, error, reload: () => setReloadCount((count) => count + 1) };
}

/**
 * The labels are translation keys and go through `t` when the tabs are drawn. `as const` keeps the
 * ids as literals, from which `MemoryTab` is derived, so a new tab needs an entry here and a
 * branch in `BotMemory`.
 */
const MEMORY_TABS = [
  { id: 'index', label: MAIN_NOTE, icon: FileText },
  { id: 'topics', label: 'Темы', icon: Tags },
  { id: 'logs', label: 'Дневные логи', icon: CalendarDays },
  { id: 'history', label: 'История', icon: History },
  { id: 'team', label: 'Общая память', icon: Users },
] as const;

type MemoryTab = (typeof MEMORY_TABS)[number]['id'];

export function MemoryPanel() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // The bot of the current selection goes before the selected bot, which is used only when the
  // selection names none.
  const botId = useStore(
    engine,
    ({ selection, selectedBot }) => selection?.botId ?? selectedBot?.id,
  );
  // A note found for another bot gives null here, so its path is never opened in the wrong memory.
  const initialPath = useStore(foundNote, ({ note }) =>
    note && note.botId === botId ? note.path : null,
  );
  // Runs only when the whole panel unmounts. Clearing the store any earlier would change the key
  // below and throw away the open note.
  useEffect(() => () => foundNote.set({ note: null }), []);
  if (!botId) {
    return (
      <div className="mem590" data-mem590="">
        <EmptyState icon={<Brain />} title={t('Выберите бота, чтобы открыть его память.')} />
      </div>
    );
  }
  // The key remounts the panel when the search opens another note.
  return <BotMemory key={`${botId} ${initialPath}`} {...{ botId, initialPath }} />;
}

/** Shows a toast about unsaved texts when the user leaves the memory. */
function useUnsavedDraftsToast(botId: string): void {
  // The drafts are read when the cleanup runs and not when the effect starts, so texts typed in
  // between are counted. Drafts of other bots do not cause a toast.
  useEffect(() => {
    return () => {
      if (draftPaths(drafts.get(), botId).length === 0) return;
      showToast(translate('Изменения в памяти не сохранены. Они ждут вас там же.'));
    };
  }, [botId]);
}

/**
 * Without a path the main note opens. `memory/log/x.md` leads to the logs, and any other path,
 * such as `memory/travel.md`, to the topics.
 */
const getTabForPath = (path: string | null): MemoryTab => {
  if (path === null || path === MAIN_NOTE) return 'index';
  return path.startsWith('memory/log/') ? 'logs' : 'topics';
};

function BotMemory({ botId, initialPath }: { botId: string; initialPath: string | null }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const name = useStore(
    engine,
    ({ allBots }) => allBots.find(({ id }) => id === botId)?.name ?? '',
  );
  const hasOthers = useStore(engine, ({ bots }) => bots.length > 1);
  // The path only sets the starting tab. A later path takes effect because the key in
  // `MemoryPanel` mounts this component anew.
  const [tab, setTab] = useState(() => getTabForPath(initialPath));
  // The note that the search has found is open only until the user selects a tab.
  const [openPath, setOpenPath] = useState(initialPath);
  useUnsavedDraftsToast(botId);
  const { listing, error, reload } = useMemoryListing(botId);
  const panelId = useId();
  // True only before the first answer. A reload keeps the old list or error on screen, so the tabs
  // do not flash a placeholder.
  const isLoading = !listing && !error;
  const noteProps = { botId, initialPath: openPath, listing, isLoading, onSaved: reload };
  const selectTab = (newTab: MemoryTab) => {
    setTab(newTab);
    setOpenPath(null);
    // Notes may have been added or removed by the bot or by a reverted change.
    reload();
  };
  return (
    <div className="mem590" data-mem590="">
      <PageTitle
        isSection
        title={t('Что помнит бот {value0}', { value0: name })}
        description={hasOthers && t('Заметки другого бота видны здесь, когда открыт его чат.')}
      />
      <Tabs
        className="mem590-tabs"
        label={t('Разделы памяти')}
        tabs={MEMORY_TABS.map(({ id, label, icon: Icon }) => ({
          id,
          label: (
            <>
              <Icon aria-hidden="true" />
              {t(label)}
            </>
          ),
        }))}
        chosen={tab}
        onChoose={selectTab}
        panelId={panelId}
        dataAttribute="data-mem590-tab"
      />
      {error && (
        <p className="form-error" role="alert">
          {error}
        </p>
      )}
      <div id={panelId} role="tabpanel" aria-labelledby={tabId(panelId, tab)}>
        {tab === 'index' && <IndexTab {...noteProps} />}
        {tab === 'topics' && <TopicsTab {...noteProps} />}
        {tab === 'logs' && <LogsTab {...noteProps} />}
        {tab === 'history' && <MemoryJournal botId={botId} />}
        {tab === 'team' && <TeamMemoryList />}
      </div>
    </div>
  );
}
