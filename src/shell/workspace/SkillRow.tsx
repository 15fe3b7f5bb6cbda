/*
 * Shows one skill with its origin, its warnings and a switch. The row keeps no state: a toggle
 * goes to the parent, and the new position arrives with the next skill record.
 */
import { Sparkles } from 'lucide-react';
import type { Skill } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Row } from '../kit/Row';
import { Switch } from '../kit/Switch';

interface SkillRowProps {
  skill: Skill;
  isBusy: boolean;
  onToggle: (skill: Skill) => void;
}

export function SkillRow({ skill, isBusy, onToggle }: SkillRowProps) {
  const { t } = useI18n();
  const { name, description, enabled, source, staged, shared, warnings } = skill;
  // The shared library goes before a named source. A skill with neither counts as local.
  const origin = shared ? t('Общая библиотека') : (source ?? t('Локальный навык'));
  // Begins with its own separator, because it is appended directly to the origin. Two warnings of
  // a local skill give "Локальный навык · проверка: 2".
  const checks = warnings.length > 0 ? t(' · проверка: {value0}', { value0: warnings.length }) : '';
  // A staged skill shows that it awaits a check instead of its origin, and its switch is disabled.
  // A shared skill has no switch at all.
  return (
    <Row
      className="skill-row"
      isMultiline
      mark={<Sparkles />}
      title={<strong>{name}</strong>}
      note={description || t('Навык бота')}
      facts={(staged ? t('Ожидает проверки') : origin) + checks}
      actions={
        !shared && (
          <Switch
            checked={enabled}
            disabled={isBusy || staged}
            label={t('{value0} {value1}', {
              value0: enabled ? t('Выключить') : t('Включить'),
              value1: name,
            })}
            onChange={() => onToggle(skill)}
          />
        )
      }
    />
  );
}
