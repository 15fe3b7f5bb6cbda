/*
 * Shows how many automations the bots have and leads to the full list through a navigation
 * callback. The count comes from the engine state, and the running and queued numbers come from
 * the team map in the workspace store.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { ToolsHead } from './ToolsHead';
import { countAutomations, formatCount } from './teamStats';
import { useProfileData } from './useProfileData';

/** Shows the number of automations and opens their list. */
export function AutomationsView() {
  const { t } = useI18n();
  const { engine, workspaceStore, callbacks } = useWorkspace();
  // The result is dropped because this view shows no loading or error state. The call still
  // matters, as the hook starts loading the profile data when a view opens.
  useProfileData();
  // Derived from the bots, not from the team map, so the pill has its number even while the map is
  // missing.
  const count = useStore(engine, (state) => countAutomations(state.bots));
  // May be absent; the paragraph with the two counts is then left out instead of showing zeros.
  const map = useStore(workspaceStore, (state) => state.teamMap);
  return (
    <>
      <ToolsHead eyebrow={t('Работа по расписанию')} title={t('Автоматизации')}>
        <Pill tone={count > 0 ? 'brass' : 'neutral'}>{formatCount('tasks', count)}</Pill>
      </ToolsHead>
      <p>
        {t('Полный список и управление — в рабочем пространстве. Ниже видно, чем занята команда.')}
      </p>
      <Button variant="primary" onClick={() => callbacks.onOpenAutomations()}>
        {t('Открыть автоматизации')}
      </Button>
      {map && (
        <p className="profile-tools__counts">
          <span>
            <strong>{map.running.length}</strong> {t('в работе')}
          </span>
          <span>
            <strong>{map.queued.length}</strong> {t('в очереди')}
          </span>
        </p>
      )}
    </>
  );
}
