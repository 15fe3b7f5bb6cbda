/*
 * Draws the team map: a diagram, the running and queued tasks side by side, and the recorded
 * handovers between bots. The map itself comes from the workspace store, while `data` supplies
 * just the error, the loading flag and the reload. An error is checked first, then a missing map,
 * and the full view needs neither to apply.
 */
import type { TeamMapEntry } from '../../engine/records/workspaceTypes';
import { formatDateTime } from '../../engine/storageFormat';
import { useI18n } from '../../i18n/I18nProvider';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { Spinner } from '../../shell/kit/Spinner';
import { UnavailableState } from '../../shell/kit/UnavailableState';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { TeamDiagram } from './TeamDiagram';
import { describeOrigin } from './teamStats';
import { useOpenThread } from './useOpenThread';
import type { ProfileData } from './useProfileData';

interface WorkListProps {
  title: string;
  /**
   * Already translated. It appears below the title when `entries` is empty, and the title then
   * ends in `· 0`.
   */
  empty: string;
  entries: TeamMapEntry[];
}

/** Lists tasks with the bots that run them. A click opens the thread of a task. */
function WorkList({ title, empty, entries }: WorkListProps) {
  // Needed to turn a `botId` into a name. An id that matches no bot gets the fallback name of
  // `describeOrigin`.
  const bots = useStore(useWorkspace().engine, (state) => state.bots);
  const openThread = useOpenThread();
  // A row is clickable only if its task has both ids, because `openThread` selects a thread within
  // a bot.
  return (
    <SettingsGroup title={`${title} · ${entries.length}`}>
      {entries.length === 0 && <p className="profile-tools__none">{empty}</p>}
      {entries.map(({ id, label, botId, threadId, at }) => (
        <SettingsRow
          key={id}
          label={label}
          sub={describeOrigin(bots, botId, at)}
          onClick={botId && threadId ? () => openThread(botId, threadId) : undefined}
        />
      ))}
    </SettingsGroup>
  );
}

/** Shows the bots, their running tasks, and the tasks that they have delegated to each other. */
export function TeamMap({ data }: { data: ProfileData }) {
  const { t } = useI18n();
  const map = useStore(useWorkspace().workspaceStore, (state) => state.teamMap);
  // Takes precedence over a map that is already in the store, so a failed reload replaces the
  // whole view until a retry clears the error.
  if (data.error) {
    return <UnavailableState description={data.error} busy={data.isLoading} onRetry={data.load} />;
  }
  // Depends on the missing map and not on `isLoading`, so a refresh keeps the current map on
  // screen.
  if (!map) {
    return (
      <div className="profile-tools__loading">
        <Spinner label={t('Строим карту команды')} />
      </div>
    );
  }
  return (
    <>
      <TeamDiagram />
      <div className="profile-tools__columns">
        <WorkList
          title={t('В работе')}
          empty={t('Сейчас нет фоновых задач.')}
          entries={map.running}
        />
        <WorkList title={t('В очереди')} empty={t('Очередь пуста.')} entries={map.queued} />
      </div>
      <SettingsGroup title={t('Связи и передачи')}>
        {map.collaborations.length === 0 && (
          <p className="profile-tools__none">{t('Передач между ботами пока не записано.')}</p>
        )}
        {map.collaborations.map(({ id, label, at }) => (
          <SettingsRow key={id} label={label} sub={formatDateTime(at) ?? t('Записано движком')} />
        ))}
      </SettingsGroup>
    </>
  );
}
