/*
 * Renders the library skills, each with a badge, an on/off switch and, while a bot is selected, a
 * button that adds the skill to that bot or removes it. The rows come from `page.library`, while
 * badges and assignment buttons also depend on `page.skills`, the result for the selected bot.
 * Both kinds of change run through `act`, which gets an action key, the request and a success
 * text. The open file is shown below the rows, and `botId` is null throughout because these skills
 * belong to the library.
 */
import {
  getBotSkills,
  type LibrarySkill,
  setBotLibrarySkills,
  setLibrarySkillEnabled,
} from '../../engine/endpoints/skillsLibrary';
import { useI18n } from '../../i18n/I18nProvider';
import { Pill } from '../../shell/kit/Pill';
import { ActionButton } from '../ActionButton';
import { ListSection } from '../ListSection';
import type { SkillsMcp } from '../useSkillsMcp';
import { OpenedSkill } from './OpenedSkill';
import { SkillRow } from './SkillRow';
import type { SkillFile } from './useSkillFile';

/** Lists the skills that can be assigned to any bot. */
export function SharedLibrary({ page, file }: { page: SkillsMcp; file: SkillFile }) {
  const { t } = useI18n();
  const { api, bot, act } = page;
  // Null means that the assignments are unknown, which is different from an empty list. With null
  // no assignment button appears, while an empty list offers to add the skills.
  const assigned = page.skills?.ok ? page.skills.value.assigned : null;

  // `enabled` is the state before the click, so the request sends its opposite and the text
  // describes the new state.
  const toggle = ({ name, enabled }: LibrarySkill) =>
    act(
      `lib:${name}`,
      () => setLibrarySkillEnabled(api, name, !enabled),
      enabled ? t('Навык библиотеки выключен') : t('Навык библиотеки включён'),
    );

  const renderBadge = ({ name, everyBot }: LibrarySkill) => {
    if (everyBot) return <Pill tone="brass">{t('Для всех ботов')}</Pill>;
    return assigned?.includes(name) ? (
      <Pill tone="success">{t('У этого бота')}</Pill>
    ) : (
      <Pill tone="muted">{t('Не подключено')}</Pill>
    );
  };
  /** Loads the list before it is replaced, because another page may have changed it. */
  const assign = async (botId: string, name: string, isWanted: boolean) => {
    const latest = await getBotSkills(api, botId);
    // Stops before the write. Without the current list, the replacement would drop the bot's other
    // skills.
    if (!latest.ok) return latest;
    // Removing the name first prevents duplicates. With `a, b` stored, adding `b` again writes `a,
    // b`, and removing it writes `a`.
    const others = latest.value.assigned.filter((one) => one !== name);
    return setBotLibrarySkills(api, botId, isWanted ? [...others, name] : others);
  };
  const renderAssignment = ({ name, everyBot }: LibrarySkill) => {
    // A skill that every bot has leaves nothing to choose for one bot.
    if (!bot || !assigned || everyBot) return null;
    const isAssigned = assigned.includes(name);
    const action = `lib-bot:${name}`;
    return (
      <ActionButton
        page={page}
        label={isAssigned ? t('Скрыть у этого бота') : t('Подключить')}
        name={name}
        action={action}
        onClick={() =>
          act(
            action,
            () => assign(bot.id, name, !isAssigned),
            isAssigned ? t('Скрыто у этого бота') : t('Добавлено этому боту'),
          )
        }
      />
    );
  };

  return (
    <ListSection
      title={t('Общая библиотека')}
      result={page.library}
      describeError={(status) =>
        status === 404 ? t('Общая библиотека навыков здесь выключена.') : null
      }
    >
      {(library) =>
        library.length === 0 ? (
          <p>{t('Библиотека пока пуста.')}</p>
        ) : (
          <>
            <ul className="rows rows--plain">
              {library.map((skill) => (
                <SkillRow
                  key={skill.name}
                  page={page}
                  file={file}
                  botId={null}
                  skill={skill}
                  badge={renderBadge(skill)}
                  actions={renderAssignment(skill)}
                  switchAction={`lib:${skill.name}`}
                  onSwitch={() => toggle(skill)}
                />
              ))}
            </ul>
            <OpenedSkill page={page} file={file} botId={null} />
          </>
        )
      }
    </ListSection>
  );
}
