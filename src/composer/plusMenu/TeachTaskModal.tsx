/*
 * Shows a form in which the user names a task and writes down its steps, and saves the two as a
 * skill of the given bot. The input lives in a synced form whose draft key contains the bot's id.
 * Submitting runs through useAction, which supplies the busy state and the error text; inside it
 * the skill is sent, the bot's skills are reloaded and finally onSaved is called. Cancelling
 * discards the input before closing.
 */
import { Sparkles } from 'lucide-react';
import { type FormEvent, useEffect, useRef } from 'react';
import { addSkillText } from '../../engine/endpoints/skills';
import { EngineError } from '../../engine/errors';
import { engineErrorText } from '../../engine/errorTexts';
import { useI18n } from '../../i18n/I18nProvider';
import { translate } from '../../i18n/translate';
import { AppModal } from '../../shell/kit/AppModal';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { RestoredInput } from '../../shell/kit/SyncedFormParts';
import { TextArea } from '../../shell/kit/TextArea';
import { TextField } from '../../shell/kit/TextField';
import { useAction } from '../../shell/kit/useAction';
import { useSyncedForm } from '../../shell/kit/useSyncedForm';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import './TeachTaskModal.css';

export interface TeachTaskModalProps {
  botId: string;
  botName: string;
  onClose: () => void;
  onSaved: () => void;
}

/**
 * Serves both as the form's starting value and as the base handed to skill.save, since a new skill
 * has nothing stored yet.
 */
const newSkill = { name: '', steps: '' };

/**
 * Gives the one error that the user can mend by choosing another name its own text. It runs
 * outside the component, where the useI18n hook is not available, hence translate.
 */
const formatSaveError = (failure: unknown) =>
  failure instanceof EngineError && failure.code === 'skill_exists'
    ? translate('У этого бота уже есть навык с таким названием. Выберите другое.')
    : engineErrorText(failure);

/** Lets the user describe a task, which the bot saves as a skill. */
export function TeachTaskModal({ botId, botName, onClose, onSaved }: TeachTaskModalProps) {
  const { t } = useI18n();
  const { engine, workspaceStore } = useWorkspace();
  const nameField = useRef<HTMLInputElement>(null);
  // With the bot's id in the key, as in "skill for scout", text typed for one bot is kept apart
  // from that for another.
  const skill = useSyncedForm(newSkill, { draftKey: `skill for ${botId}` });
  const { name, steps } = skill.form;
  const { running, run, error } = useAction(formatSaveError);
  const isSaving = running !== null;
  const saveButton = useRef<HTMLButtonElement>(null);
  // Only this check and the sending trim the input. The form keeps the raw text, so spaces do not
  // vanish while the user types.
  const isComplete = name.trim() !== '' && steps.trim() !== '';
  // The modal focuses its first button when it opens. The name field is more useful.
  useEffect(() => nameField.current?.focus(), []);
  // The save button lost the focus while it was disabled.
  useEffect(() => {
    // The body is the active element when nothing else has the focus. If the user has moved to a
    // field in the meantime, the focus stays there.
    if (error && document.activeElement === document.body) saveButton.current?.focus();
  }, [error]);

  function save(event: FormEvent) {
    event.preventDefault();
    // Repeats the condition of the save button for a submit event that does not come from it.
    if (!isComplete) return;
    // While this runs, running is not null, which disables the save button and shows the spinner.
    run('saving', async () => {
      await skill.save(
        async () => newSkill,
        async (typed) => {
          // The reload waits for this call, so it can include the new skill. If the call fails,
          // the reload is skipped.
          await addSkillText(engine.api, botId, typed.name.trim(), typed.steps.trim());
          await workspaceStore.loadSkills(botId);
        },
      );
      // Reached only once skill.save has resolved. Closing the modal after that is left to the
      // parent, as onClose is not called here.
      onSaved();
    });
  }

  // The modal's own onClose does not go through here, so only this button throws the typed text
  // away explicitly.
  const cancel = () => {
    skill.discard();
    onClose();
  };

  return (
    <AppModal title={t('Научить задаче')} eyebrow={botName} onClose={onClose}>
      <form className="teach-task" onSubmit={save}>
        <p className="teach-task__intro">
          <Sparkles aria-hidden="true" />
          {t(
            'Опишите повторяемые шаги один раз. Tolva сохранит их как навык этого бота и не удалит существующие навыки.',
          )}
        </p>
        <RestoredInput form={skill} />
        <TextField
          ref={nameField}
          label={t('Название навыка')}
          placeholder={t('Например: недельный отчёт')}
          maxLength={80}
          value={name}
          onChange={(event) => skill.change({ name: event.target.value })}
        />
        <TextArea
          label={t('Как выполнять задачу')}
          placeholder={t('Шаги, источники, формат результата и критерии готовности…')}
          rows={8}
          value={steps}
          onChange={(event) => skill.change({ steps: event.target.value })}
        />
        {error && (
          <p className="form-error" role="alert">
            {error}
          </p>
        )}
        <footer className="dialog-actions">
          <Button onClick={cancel}>{t('Отмена')}</Button>
          <Button
            ref={saveButton}
            type="submit"
            variant="primary"
            disabled={isSaving || !isComplete}
          >
            {isSaving && <Spinner />}
            {t('Сохранить навык')}
          </Button>
        </footer>
      </form>
    </AppModal>
  );
}
