/*
 * Shows the modal that creates or edits a routine. RoutineEditor turns the current record into
 * form values, which the synced form holds together with the user's input; schedule edits take a
 * path of their own that also marks the schedule as touched. On submit the input is validated up
 * front and again just before the request, and the routines are reloaded before the modal reports
 * success. A schedule that the form can't express is shown as text, while the other fields stay
 * editable.
 */
import { type FormEvent, useEffect, useMemo, useRef } from 'react';
import { createRoutine, updateRoutine } from '../../../engine/endpoints/routines';
import { EngineError } from '../../../engine/errors';
import { isRecord } from '../../../engine/records/coerce';
import type { Routine } from '../../../engine/records/types';
import { routineErrorText } from '../../../engine/routineErrorText';
import { useI18n } from '../../../i18n/I18nProvider';
import { AppModal } from '../../../shell/kit/AppModal';
import { Button } from '../../../shell/kit/Button';
import { FormError } from '../../../shell/kit/FormError';
import { SelectField } from '../../../shell/kit/SelectField';
import { Spinner } from '../../../shell/kit/Spinner';
import { Switch } from '../../../shell/kit/Switch';
import { OtherVersion, RestoredInput } from '../../../shell/kit/SyncedFormParts';
import { TextArea } from '../../../shell/kit/TextArea';
import { TextField } from '../../../shell/kit/TextField';
import { useAction } from '../../../shell/kit/useAction';
import { useListFocus } from '../../../shell/kit/useListFocus';
import { useStore } from '../../../shell/kit/useStore';
import { useSyncedForm } from '../../../shell/kit/useSyncedForm';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { describeRoutineSchedule, formatDayTime, type RoutineSchedule } from '../schedule';
import { DeleteRoutineRequest } from './DeleteRoutineRequest';
import {
  createRoutineForm,
  isReadOnlySchedule,
  type RoutineForm,
  routineFormRules,
  validateRoutineForm,
} from './routineForm';
import { ScheduleFields } from './ScheduleFields';
import './RoutineEditorModal.css';

function ReadOnlySchedule({ schedule }: { schedule: RoutineSchedule }) {
  const { t } = useI18n();
  // The window is optional and loosely typed, hence the check before destructuring. One missing
  // end is left blank: a window with only the start 09:00 reads " · 09:00–".
  const { start, end } = isRecord(schedule.window) ? schedule.window : {};
  const hours = start || end ? ` · ${start ?? ''}–${end ?? ''}` : '';
  return (
    <div className="routine-readonly-463" role="note">
      <strong>{t('Расписание останется прежним')}</strong>
      <span>{`${describeRoutineSchedule(schedule)}${hours}`}</span>
      <small>
        {t(
          'Это расписание доступно только для чтения. Название, задачу и включение по-прежнему можно менять.',
        )}
      </small>
    </div>
  );
}

interface RoutineEditorModalProps {
  /** Null for a new routine. */
  routine: Routine | null;
  /** The preselected bot of a new routine. */
  botId: string;
  onClose: () => void;
  onSaved: () => void;
}

/** Creates or edits a routine. Input that was not saved is still there the next time. */
export const RoutineEditorModal = (props: RoutineEditorModalProps) => (
  <RoutineEditor key={props.routine?.id ?? ''} {...props} />
);

/**
 * Leaves out bots that are hidden or moved away, except the selected one. Without that exception
 * the select would have no option for its current value.
 */
function BotSelect({ value, onChange }: { value: string; onChange: (botId: string) => void }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const bots = useStore(engine, (state) => state.allBots);
  const selectableBots = bots.filter(
    ({ id, hidden, movedAway }) => id === value || !(hidden || movedAway),
  );
  return (
    <SelectField
      label={t('Бот')}
      value={value}
      options={selectableBots.map(({ id, name }) => [id, name])}
      onChange={onChange}
    />
  );
}

/**
 * The key set by RoutineEditorModal mounts a new instance for each routine, so the id of the
 * opened routine doesn't change during the life of this component.
 */
function RoutineEditor({ routine: opened, botId, onClose, onSaved }: RoutineEditorModalProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // Serves as a store selector, which receives the state, and as a plain call, which reads the
  // engine at that moment. If the list lacks the routine, the opened record is used, so the result
  // is null only for a new routine.
  const getRoutine = ({ routines } = engine.get()) =>
    routines.find(({ id }) => id === opened?.id) ?? opened;
  const routine = useStore(engine, getRoutine);
  // Rebuilt only when the record or the bot changes. The defaults of a new routine depend on the
  // current time, so building them on every render would keep shifting them.
  const saved = useMemo(() => createRoutineForm(routine, botId), [routine, botId]);
  const synced = useSyncedForm(saved, {
    ...routineFormRules,
    draftKey: `routine ${routine?.id ?? `for ${botId}`}`,
  });
  const { form, change } = synced;
  // The text of a failure depends on the chosen schedule kind. setError also shows validation
  // problems, so both appear in the same place.
  const { running, run, error, setError } = useAction((failure) =>
    routineErrorText(failure, form.kind),
  );
  const isSaving = running !== null;
  const formRef = useListFocus<HTMLFormElement>(isSaving, '[type="submit"]');
  const nameField = useRef<HTMLInputElement>(null);
  // Moves the focus to the name field, because the modal focuses its first button when it opens.
  useEffect(() => nameField.current?.focus(), []);

  // Schedule inputs must report through here and not through change: validateRoutineForm leaves an
  // untouched schedule out of the fields of a stored routine, so an edit without the mark would
  // not be saved.
  const changeSchedule = (values: Partial<RoutineForm>) =>
    change({ ...values, isScheduleTouched: true });

  // Derived from the current record, so the fields can turn into text while the modal is open, for
  // example when an interval gets a window in the meantime.
  const readOnlySchedule =
    routine && isReadOnlySchedule(routine.schedule) ? routine.schedule : null;
  // Names an exact time only for an enabled one-time schedule.
  const describeNextRun = () => {
    if (!form.enabled) return t('На паузе');
    if (readOnlySchedule || form.kind !== 'once') return t('Автоматически');
    // An empty date gives NaN, which fails the comparison below and therefore also reads as not
    // scheduled.
    const at = new Date(form.once).getTime();
    // A one-time schedule in the past never runs.
    return at > Date.now() ? formatDayTime(at) : t('не запланирован');
  };

  // A new routine has nothing to fetch, so its initial values come back unchanged. For a stored
  // one, getRoutine must run after the reload, since the routine of this render may be outdated by
  // then.
  const loadSaved = async () => {
    if (!routine) return saved;
    await engine.loadSection('routines');
    return createRoutineForm(getRoutine(), botId);
  };
  // Returns the fields for the request, or null after showing the problem. It compares with the
  // record as it is now, because that decides whether the schedule may be left out.
  const validate = (values: RoutineForm) => {
    const validation = validateRoutineForm(values, getRoutine());
    if ('fields' in validation) return validation.fields;
    setError(t(validation.problem));
    return null;
  };
  // Validates again, because these values come from the synced form and needn't equal the ones
  // that save checked.
  const send = async (values: RoutineForm) => {
    const fields = validate(values);
    if (!fields) return false;
    const latest = getRoutine();
    // A routine that has vanished from the list still counts as stored, through the fallback in
    // getRoutine. It is sent as an update and isn't created a second time.
    const answer = latest
      ? await updateRoutine(engine.api, latest.id, fields)
      : await createRoutine(engine.api, fields);
    // Thrown instead of returning false, so that an empty answer is handled like a failed request
    // and gets an error text.
    if (!answer) throw new EngineError('Routine response is incomplete', 502);
    // Awaited, so the list is up to date before the notice appears and onSaved runs.
    await engine.loadSection('routines');
    return true;
  };
  const save = async (event: FormEvent) => {
    event.preventDefault();
    // Stops invalid input before the save action starts, so the form doesn't enter its busy state
    // for it.
    if (!validate(form)) return;
    await run('save', async () => {
      // On false, for instance after the second validation failed, the modal stays open without a
      // notice.
      if (!(await synced.save(loadSaved, send))) return;
      engine.setNotice(routine ? t('Рутина обновлена') : t('Рутина создана'));
      onSaved();
    });
  };

  return (
    <AppModal
      className="decision460-modal routine-editor-463"
      title={routine ? t('Изменить рутину') : t('Создать рутину')}
      eyebrow={t('mig.cat_routines')}
      onClose={onClose}
    >
      <form ref={formRef} noValidate tabIndex={-1} onSubmit={save}>
        <div className="routine-editor-463__fields">
          <RestoredInput form={synced} />
          <TextField
            ref={nameField}
            label={t('Название')}
            placeholder={t('Например: недельный отчёт')}
            maxLength={80}
            value={form.name}
            onChange={(event) => change({ name: event.target.value })}
          />
          <OtherVersion form={synced} field="name" isBusy={isSaving} />
          <TextArea
            label={t('Что должен сделать бот')}
            placeholder={t('Шаги, источники, формат результата и критерии готовности…')}
            rows={5}
            maxLength={20_000}
            value={form.prompt}
            onChange={(event) => change({ prompt: event.target.value })}
          />
          <OtherVersion form={synced} field="prompt" isBusy={isSaving} />
          <BotSelect value={form.botId} onChange={(id) => change({ botId: id })} />
          {readOnlySchedule ? (
            <ReadOnlySchedule schedule={readOnlySchedule} />
          ) : (
            <ScheduleFields form={form} onChange={changeSchedule} />
          )}
          <div className="routine-editor-463__enabled">
            <span>
              {t('Рутина включена')}
              <small>{form.enabled ? t('Вкл.') : t('На паузе')}</small>
            </span>
            <Switch
              label={t('Рутина включена')}
              checked={form.enabled}
              onChange={(enabled) => change({ enabled })}
            />
          </div>
          {routine && <DeleteRoutineRequest routine={routine} onClose={onClose} />}
        </div>
        {error && <FormError>{error}</FormError>}
        <footer className="dialog-actions">
          <div className="decision460-actions">
            <Button onClick={onClose}>{t('Закрыть')}</Button>
            <Button type="submit" variant="primary" disabled={isSaving || !form.botId}>
              {isSaving && <Spinner />}
              {t('Сохранить рутину')}
            </Button>
          </div>
          <p className="routine-editor-463__note">{`${t('Следующий запуск:')} ${describeNextRun()}`}</p>
        </footer>
      </form>
    </AppModal>
  );
}
