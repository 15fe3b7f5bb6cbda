/*
 * Renders the skills of the selected bot, each with a switch, and the opened skill below them.
 * Switching and saving both go through the page's `act`, which receives an action key, the request
 * and the text to report. The page and the opened file come in as props, and the rows share them
 * with the opened skill, so the component keeps no state of its own.
 */
import { type SkillEntry, setBotSkillEnabled } from '../../engine/endpoints/skillsLibrary';
import { copySkillAsNewVersion } from '../../engine/endpoints/skillVersions';
import { useI18n } from '../../i18n/I18nProvider';
import { Pill } from '../../shell/kit/Pill';
import { ListSection } from '../ListSection';
import type { SkillsMcp } from '../useSkillsMcp';
import { OpenedSkill } from './OpenedSkill';
import { SkillRow } from './SkillRow';
import type { SkillFile } from './useSkillFile';

interface SkillListProps {
  page: SkillsMcp;
  file: SkillFile;
}

/** Lists the skills of the selected bot. An edited skill is saved as a new version. */
export function BotSkills({ page, file }: SkillListProps) {
  const { t } = useI18n();
  const { api, bot, act } = page;
  // The requests below need the bot's id, so without a bot only a hint is shown.
  if (!bot) {
    return (
      <section className="settings-card">
        <h3>{t('Навыки этого бота')}</h3>
        <p>{t('Выберите бота в списке слева.')}</p>
      </section>
    );
  }

  // The action key equals the `switchAction` of the skill's row. The request and its text both
  // derive from the state that was rendered, so a skill shown as on is switched off.
  const toggle = ({ name, enabled }: SkillEntry) =>
    act(
      `skill:${name}`,
      () => setBotSkillEnabled(api, bot.id, name, !enabled),
      enabled ? t('Навык выключен') : t('Навык включён'),
    );
  const save = async (skills: SkillEntry[], skillName: string, text: string) => {
    const skill = skills.find(({ name }) => name === skillName);
    // The list may no longer contain the opened skill. Nothing is saved then, because the copy is
    // made from the list entry.
    if (!skill) return;
    const names = skills.map(({ name }) => name);
    // The result is empty if `act` gives no copy; the file that is open then stays open.
    const copy = await act(
      'skill-save',
      () => copySkillAsNewVersion(api, bot.id, skill, text, names),
      ({ oldStillOn }) =>
        oldStillOn
          ? t('Новая версия сохранена, но старая ещё включена')
          : t('Новая версия сохранена, старая выключена (её файл остался).'),
    );
    // Opens the new version, so that the next edit is based on it.
    if (copy) await file.open(bot.id, copy.name);
  };

  return (
    <ListSection title={`${t('Навыки этого бота')} · ${bot.name}`} result={page.skills}>
      {({ skills }) =>
        skills.length === 0 ? (
          <p>{t('У этого бота пока нет своих навыков.')}</p>
        ) : (
          <>
            <ul className="rows rows--plain">
              {skills.map((skill) => (
                <SkillRow
                  key={skill.name}
                  page={page}
                  file={file}
                  botId={bot.id}
                  skill={skill}
                  badge={
                    <Pill tone={skill.enabled ? 'success' : 'muted'}>
                      {skill.enabled ? t('Вкл.') : t('Выкл.')}
                    </Pill>
                  }
                  switchAction={`skill:${skill.name}`}
                  onSwitch={() => toggle(skill)}
                />
              ))}
            </ul>
            <OpenedSkill
              page={page}
              file={file}
              botId={bot.id}
              onSave={(name, text) => save(skills, name, text)}
            />
          </>
        )
      }
    </ListSection>
  );
}
