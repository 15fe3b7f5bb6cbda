/*
 * Collects a new skill, given either as a source or as a name with a text, and hands it to the
 * parent on submit. The form keeps only the draft. The parent does the adding and reports its
 * progress through the props.
 */
import { Plus } from 'lucide-react';
import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../kit/Button';
import { bindTextField } from '../kit/bindTextField';
import { Spinner } from '../kit/Spinner';
import { TextArea } from '../kit/TextArea';
import { TextField } from '../kit/TextField';
import { isCompleteSkill, type NewSkill } from './useSkills';

interface SkillAddFormProps {
  /**
   * Only replaces the plus with a spinner. The button is blocked by isLocked, which is also set
   * while another skill is changing.
   */
  isAdding: boolean;
  isLocked: boolean;
  onAdd: (skill: NewSkill) => void;
}

export function SkillAddForm({ isAdding, isLocked, onAdd }: SkillAddFormProps) {
  const { t } = useI18n();
  // Not cleared on submit. The page removes the form after a success, and after a failure the
  // draft is still here for another try.
  const [skill, setSkill] = useState<NewSkill>({ source: '', name: '', text: '' });
  const bind = bindTextField(skill, setSkill);
  // A source makes the name and the text unavailable but does not erase them, so they return when
  // the source is cleared. Spaces alone also count as a source here.
  const hasSource = skill.source !== '';
  return (
    <form
      className="skill-add-form"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault();
        onAdd(skill);
      }}
    >
      <TextField
        label={
          <>
            {t('Источник')} <span className="skill-add-form__optional">{t('необязательно')}</span>
          </>
        }
        placeholder={t('Путь или источник навыка')}
        {...bind('source')}
      />
      <div className="form-grid form-grid--two">
        <TextField label={t('Название')} disabled={hasSource} {...bind('name')} />
        <TextArea
          label={t('Описание / SKILL.md')}
          rows={3}
          disabled={hasSource}
          {...bind('text')}
        />
      </div>
      <Button type="submit" size="sm" disabled={isLocked || !isCompleteSkill(skill)}>
        {isAdding ? <Spinner /> : <Plus size={14} aria-hidden="true" />}
        {t('Добавить навык')}
      </Button>
    </form>
  );
}
