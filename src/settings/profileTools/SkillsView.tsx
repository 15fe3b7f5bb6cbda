/*
 * Lists the skills in the workspace store with their state and origin, below buttons that lead to
 * adding skills, to the instructions and to the skill settings. The skills are ranked by how they
 * relate to the selected bot and then passed through EngineList, which handles errors, loading and
 * the empty case. A skill that is off shows just that, whether or not it can be changed.
 */
import { Sparkles } from 'lucide-react';
import { SkillsOffNote } from '../../connectors/skills/SkillsOffNote';
import type { SkillBurger } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { Pill } from '../../shell/kit/Pill';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { EngineList } from './EngineList';
import { ToolsHead } from './ToolsHead';
import { describeOrigin } from './teamStats';
import { useProfileData } from './useProfileData';

/** Lists the skills of all bots. */
export function SkillsView() {
  const { t } = useI18n();
  const { engine, workspaceStore, navigation, callbacks } = useWorkspace();
  const data = useProfileData();
  // Used only for the order of the list; skills of other bots remain visible.
  const bot = useStore(engine, (state) => state.selectedBot);
  const bots = useStore(engine, (state) => state.bots);
  // Two bots can have skills with the same name, so the rows are keyed by bot and name together,
  // for example 'bot 1:plan' and 'shared:plan'.
  const allSkills = useStore(workspaceStore, (state) => state.skillBurgers);
  // Sorts the skills of the selected bot first, then the shared skills, then those of other bots.
  const getSortOrder = ({ botId }: SkillBurger) => (botId === bot?.id ? 0 : botId ? 2 : 1);
  // With 'a' selected, skills of 'b', no bot and 'a' rank 2, 1 and 0, so they appear as 'a',
  // shared, 'b'. Equal ranks keep their order from the store. Without a selected bot, a skill
  // whose botId is undefined ranks 0 and still comes before those of bots, which rank 2. toSorted
  // returns a copy, so the array in the store is not changed.
  const skills = allSkills.toSorted((one, other) => getSortOrder(one) - getSortOrder(other));
  return (
    <>
      <ToolsHead
        eyebrow={t('Готовые сценарии')}
        title={t('Навыки')}
        refresh={{ label: t('Обновить навыки'), data }}
      >
        <Button size="sm" variant="primary" onClick={() => navigation.openTools('skills')}>
          {t('Добавить навык')}
        </Button>
        <Button size="sm" onClick={callbacks.onOpenInstructions}>
          {t('Инструкции')}
        </Button>
        <Button size="sm" onClick={() => navigation.openSettings('skills')}>
          {t('Навыки и MCP')}
        </Button>
      </ToolsHead>
      <EngineList
        data={data}
        isEmpty={skills.length === 0}
        empty={
          <SkillsOffNote>
            <EmptyState
              compact
              icon={<Sparkles />}
              title={t('Навыки не найдены')}
              description={t('Сценарии появятся здесь после публикации.')}
            />
          </SkillsOffNote>
        }
      >
        <SettingsGroup>
          {skills.map(({ botId, name, summary, canChange, isOff, updatedAt }) => (
            <article key={`${botId ?? 'shared'}:${name}`} className="profile-skill">
              <strong>{name}</strong>
              {isOff ? (
                <Pill tone="muted">{t('Выкл.')}</Pill>
              ) : (
                <Pill tone={canChange ? 'success' : 'muted'}>
                  {canChange ? t('Можно изменять') : t('Только чтение')}
                </Pill>
              )}
              <p>{summary || t('Сценарий зарегистрирован в Tolva.')}</p>
              <small>{describeOrigin(bots, botId, updatedAt, t('Общий сценарий'))}</small>
            </article>
          ))}
        </SettingsGroup>
      </EngineList>
    </>
  );
}
