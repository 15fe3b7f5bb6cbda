import type { ReactNode } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Row } from '../../shell/kit/Row';
import { ActionButton } from '../ActionButton';
import type { SkillsMcp } from '../useSkillsMcp';
import { SkillFileViewer } from './SkillFileViewer';
import type { SkillFile } from './useSkillFile';

interface SkillRowProps {
  page: SkillsMcp;
  file: SkillFile;
  /** The bot whose skill it is; null for the library. */
  botId: string | null;
  skill: { name: string; description: string; enabled: boolean };
  badge: ReactNode;
  /** What this list alone can do with a skill. */
  actions?: ReactNode;
  switching: string;
  onSwitch: () => void;
  onSave?: (text: string) => void;
}

/** A skill with its buttons, and below them its file when that is open. */
export function SkillRow({
  page,
  file,
  botId,
  skill,
  badge,
  actions,
  switching,
  onSwitch,
  onSave,
}: SkillRowProps) {
  const { t } = useI18n();
  const { name, description, enabled } = skill;
  const opened = file.find(botId, name);
  const mark = botId ? 'data-skills-r12-row' : 'data-skills-r12-lib';
  return (
    <Row
      as="li"
      className={enabled ? undefined : 'is-off'}
      {...{ [mark]: name }}
      isLong
      title={<strong>{name}</strong>}
      note={description || t('Без описания')}
      aside={badge}
      actions={
        <>
          {!opened && (
            <ActionButton
              page={page}
              verb={t('Открыть')}
              name={name}
              onClick={() => file.open(botId, name)}
            />
          )}
          {actions}
          <ActionButton
            page={page}
            verb={enabled ? t('Выключить') : t('Включить')}
            name={name}
            action={switching}
            onClick={onSwitch}
          />
        </>
      }
    >
      {opened && (
        <SkillFileViewer
          title={name}
          text={opened.text}
          draft={opened.draft}
          busy={page.busy !== null}
          isSaving={page.busy === 'skill-save'}
          onWrite={file.write}
          onSave={onSave}
          onClose={() => {
            file.close();
            page.focusNext(`[${mark}=${JSON.stringify(name)}] button`);
          }}
        />
      )}
    </Row>
  );
}
