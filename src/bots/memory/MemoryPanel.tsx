import { Brain, CalendarDays, FileText, History, Tags, Users } from 'lucide-react';
import { useEffect, useId, useState } from 'react';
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
import { TeamMemoryList } from './TeamMemoryList';
import { TopicsTab } from './TopicsTab';
import { useMemoryListing } from './useMemoryListing';
import './memory.css';

const MEMORY_TABS = [
  { id: 'index', label: MAIN_NOTE, icon: FileText },
  { id: 'topics', label: 'Темы', icon: Tags },
  { id: 'logs', label: 'Дневные логи', icon: CalendarDays },
  { id: 'history', label: 'История', icon: History },
  { id: 'team', label: 'Общая память', icon: Users },
] as const;

type MemoryTab = (typeof MEMORY_TABS)[number]['id'];

/** What the bot of the open conversation remembers. */
export function MemoryPanel() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const botId = useStore(
    engine,
    ({ selection, selectedBot }) => selection?.botId ?? selectedBot?.id,
  );
  const sought = useStore(foundNote, ({ note }) =>
    note && note.botId === botId ? note.path : null,
  );
  useEffect(() => () => foundNote.set({ note: null }), []);
  if (!botId) {
    return (
      <div className="mem590" data-mem590="">
        <EmptyState icon={<Brain />} title={t('Выберите бота, чтобы открыть его память.')} />
      </div>
    );
  }
  // Another note that is found there opens as well.
  return <BotMemory key={`${botId} ${sought}`} {...{ botId, sought }} />;
}

/** Who leaves the memory with an unsaved text learns that it waits here. */
function useWordAboutDrafts(botId: string): void {
  useEffect(() => {
    return () => {
      if (draftPaths(drafts.get(), botId).length === 0) return;
      showToast(translate('Изменения в памяти не сохранены. Они ждут вас там же.'));
    };
  }, [botId]);
}

const tabOf = (path: string | null): MemoryTab => {
  if (path === null || path === MAIN_NOTE) return 'index';
  return path.startsWith('memory/log/') ? 'logs' : 'topics';
};

function BotMemory({ botId, sought }: { botId: string; sought: string | null }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const name = useStore(
    engine,
    ({ allBots }) => allBots.find(({ id }) => id === botId)?.name ?? '',
  );
  const hasOthers = useStore(engine, ({ bots }) => bots.length > 1);
  const [tab, setTab] = useState(() => tabOf(sought));
  useWordAboutDrafts(botId);
  const { listing, error, reload } = useMemoryListing(botId);
  const panelId = useId();
  const notes = { botId, sought, listing, isLoading: !listing && !error, onSaved: reload };
  const choose = (next: MemoryTab) => {
    setTab(next);
    // The bot, or a change that was taken back, may have made and removed notes.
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
        onChoose={choose}
        panelId={panelId}
        dataAttribute="data-mem590-tab"
      />
      {error && (
        <p className="form-error" role="alert">
          {error}
        </p>
      )}
      <div id={panelId} role="tabpanel" aria-labelledby={tabId(panelId, tab)}>
        {tab === 'index' && <IndexTab {...notes} />}
        {tab === 'topics' && <TopicsTab {...notes} />}
        {tab === 'logs' && <LogsTab {...notes} />}
        {tab === 'history' && <MemoryJournal botId={botId} />}
        {tab === 'team' && <TeamMemoryList />}
      </div>
    </div>
  );
}
