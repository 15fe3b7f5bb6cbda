import type { ReactNode } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Row } from '../../shell/kit/Row';
import { ActionButton } from '../ActionButton';
import type { SkillsMcp } from '../useSkillsMcp';
import type { SkillFile } from './useSkillFile';

interface SkillRowProps {
  page: SkillsMcp;
  file: SkillFile;
  /** The bot that has the skill, or null for the shared library. */
  botId: string | null;
  skill: { name: string; description: string; enabled: boolean };
  badge: ReactNode;
  /** Additional buttons that only this list has. */
  actions?: ReactNode;
  switchAction: string;
  onSwitch: () => void;
}

/**
 * Returns the name of the attribute that contains the skill's name. Tests and focus handling find
 * rows by it.
 */
export const getRowAttribute = (botId: string | null) =>
  botId ? 'data-skills-r12-row' : 'data-skills-r12-lib';

export function SkillRow({
  page,
  file,
  botId,
  skill,
  badge,
  actions,
  switchAction,
  onSwitch,
}: SkillRowProps) {
  const { t } = useI18n();
  const { name, description, enabled } = skill;
  return (
    <Row
      as="li"
      className={enabled ? undefined : 'is-off'}
      {...{ [getRowAttribute(botId)]: name }}
      isMultiline
      title={<strong>{name}</strong>}
      note={description || t('Без описания')}
      aside={badge}
      actions={
        <>
          <ActionButton
            page={page}
            label={t('Открыть')}
            name={name}
            onClick={() => file.open(botId, name)}
          />
          {actions}
          <ActionButton
            page={page}
            label={enabled ? t('Выключить') : t('Включить')}
            name={name}
            action={switchAction}
            onClick={onSwitch}
          />
        </>
      }
    />
  );
}
