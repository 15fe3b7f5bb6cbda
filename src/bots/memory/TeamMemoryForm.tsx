/*
 * Adds an entry to the memory shared by all bots, or edits an existing one, in the same form. The
 * fields live in the `teamDraft` store and not in the component, so an unfinished entry survives
 * closing the window. Saving goes through `team`, which also reports what is running and how the
 * last action ended. The form is emptied only after a successful save or on cancelling.
 */
import type { FormEvent, RefObject } from 'react';
import type { TeamMemoryKind } from '../../engine/endpoints/teamMemory';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { SelectBox } from '../../shell/kit/SelectBox';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { StatusLine } from './StatusLine';
import { emptyForm, type TeamMemory, teamDraft } from './useTeamMemory';

/**
 * The values are translation keys. The `Record` type makes the compiler ask for a label whenever a
 * kind is added, and the order here is the order in the box.
 */
export const TEAM_MEMORY_KIND_LABELS: Record<TeamMemoryKind, string> = {
  person: 'Человек',
  place: 'Место',
  decision: 'Решение',
  term: 'Термин',
};

interface TeamMemoryFormProps {
  team: TeamMemory;
  /**
   * Created by the parent and attached to the name input here, so that both can move the focus to
   * it.
   */
  nameField: RefObject<HTMLInputElement | null>;
}

export function TeamMemoryForm({ team, nameField }: TeamMemoryFormProps) {
  const { t } = useI18n();
  const form = useStore(teamDraft, (draft) => draft);
  const { editing, kind, name, detail } = form;
  // Only the form's own save locks the fields. Any other running action just disables the submit
  // button, so typing can go on meanwhile.
  const isSaving = team.running === 'form';
  // Spaces alone do not count, so a name of two spaces keeps the button disabled.
  const isComplete = Boolean(name.trim() && detail.trim());
  const submit = async (event: FormEvent) => {
    // Without this the browser would send the form itself and reload the page.
    event.preventDefault();
    // A failed save leaves the draft as it is, so the user can correct it and try again.
    if (isComplete && (await team.save(form))) teamDraft.set(emptyForm);
  };
  const cancelEdit = () => {
    // The focus moves first, because emptying the form ends the editing and removes the Cancel
    // button. If that button still had the focus, keyboard users would lose their place.
    nameField.current?.focus();
    teamDraft.set(emptyForm);
  };
  return (
    <form className="mem590-form" data-mem590-team-form="" onSubmit={submit}>
      <h3>{editing ? t('Изменить заметку') : t('Новая заметка для всех ботов')}</h3>
      <div className="mem590-form__head">
        <SelectBox
          aria-label={t('Тип')}
          value={kind}
          onChange={(event) => teamDraft.set({ kind: event.target.value as TeamMemoryKind })}
        >
          {Object.entries(TEAM_MEMORY_KIND_LABELS).map(([value, label]) => (
            <option key={value} value={value}>
              {t(label)}
            </option>
          ))}
        </SelectBox>
        <input
          ref={nameField}
          className="text-input"
          placeholder={t('Название')}
          aria-label={t('Название')}
          maxLength={120}
          value={name}
          readOnly={isSaving}
          data-mem590-team-name=""
          onChange={(event) => teamDraft.set({ name: event.target.value })}
        />
      </div>
      <textarea
        className="text-input"
        placeholder={t('Что важно знать')}
        aria-label={t('Что важно знать')}
        maxLength={2000}
        value={detail}
        readOnly={isSaving}
        data-mem590-team-detail=""
        onChange={(event) => teamDraft.set({ detail: event.target.value })}
      />
      <div className="mem590-editor__foot">
        <Button
          type="submit"
          variant="primary"
          disabled={!isComplete || team.running !== null}
          data-mem590-team-save=""
        >
          {isSaving && <Spinner />}
          {editing ? t('Сохранить') : t('Добавить')}
        </Button>
        {editing && (
          <Button variant="ghost" disabled={isSaving} onClick={cancelEdit}>
            {t('Отмена')}
          </Button>
        )}
        <StatusLine status={team.status} />
      </div>
    </form>
  );
}
