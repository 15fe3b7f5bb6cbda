import type { ReactNode } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Row } from '../../shell/kit/Row';
import { ActionButton } from '../ActionButton';
import type { SkillsMcp } from '../useSkillsMcp';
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
}

/** The attribute by which the row of a skill is found. */
export const rowMark = (botId: string | null) =>
  botId ? 'data-skills-r12-row' : 'data-skills-r12-lib';

export function SkillRow({
  page,
  file,
  botId,
  skill,
  badge,
  actions,
  switching,
  onSwitch,
}: SkillRowProps) {
  const { t } = useI18n();
  const { name, description, enabled } = skill;
  return (
    <Row
      as="li"
      className={enabled ? undefined : 'is-off'}
      {...{ [rowMark(botId)]: name }}
      isMultiline
      title={<strong>{name}</strong>}
      note={description || t('Без описания')}
      aside={badge}
      actions={
        <>
          <ActionButton
            page={page}
            verb={t('Открыть')}
            name={name}
            onClick={() => file.open(botId, name)}
          />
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
    />
  );
}
