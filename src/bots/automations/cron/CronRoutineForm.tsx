/*
 * Renders the form that creates or edits a routine with a cron schedule. The input lives in a
 * synced form that starts from the routine's values, and submitting is possible only once the
 * name, prompt, expression, time zone and owner pass the checks made during render. Saving hands
 * the synced form two callbacks: one reads the stored routine anew, the other sends the fields.
 * After a successful save the routines are reloaded and the form closes, while a failed request
 * leaves it open with a message.
 */
import { type FormEvent, useState } from 'react';
import {
  createCronRoutine,
  isValidTimeZone,
  updateCronRoutine,
} from '../../../engine/endpoints/automations';
import { offlineAsFailure } from '../../../engine/endpoints/callFeatureApi';
import { parseCron } from '../../../engine/parseCron';
import type { Routine } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Spinner } from '../../../shell/kit/Spinner';
import { OtherVersion, RestoredInput } from '../../../shell/kit/SyncedFormParts';
import { TextArea } from '../../../shell/kit/TextArea';
import { TextField } from '../../../shell/kit/TextField';
import { useSyncedForm } from '../../../shell/kit/useSyncedForm';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { type AutomationStatus, AutomationStatusMessage } from '../AutomationStatusMessage';
import { automationErrorText } from '../automationErrorText';
import { cronScheduleOf, defaultCron, localTimeZone } from '../schedule';

/**
 * Only suggestions for the datalist. Another zone can be typed as long as isValidTimeZone accepts
 * it.
 */
const suggestedZones = [
  'Europe/Tallinn',
  'Europe/London',
  'Europe/Berlin',
  'America/New_York',
  'America/Los_Angeles',
  'Asia/Dubai',
  'Asia/Singapore',
  'UTC',
];

/**
 * Used for the first render and again by loadSaved, so both sets of values have the same shape. A
 * new routine gets empty texts, the default expression and the local time zone.
 */
function toCronForm(routine: Routine | null) {
  const cron = routine && cronScheduleOf(routine);
  return {
    name: routine?.name ?? '',
    prompt: routine?.prompt ?? '',
    expression: cron?.expression ?? defaultCron,
    timeZone: cron?.timeZone ?? localTimeZone(),
  };
}

interface CronRoutineFormProps {
  /** Null for a new routine. */
  routine: Routine | null;
  /** The bot that runs a new routine. */
  botId: string | undefined;
  onClose: () => void;
}

export function CronRoutineForm({ routine, botId, onClose }: CronRoutineFormProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // The expression and the time zone form one group, because 0 9 * * 1-5 means a different moment
  // in another zone. The draft key differs for each stored routine, and for each bot when the
  // routine is new, so their drafts don't mix.
  const form = useSyncedForm(toCronForm(routine), {
    texts: ['name', 'prompt'],
    groups: [['expression', 'timeZone']],
    draftKey: `cron routine ${routine?.id ?? `for ${botId}`}`,
  });
  const { name, prompt, expression, timeZone } = form.form;
  const [isSaving, setSaving] = useState(false);
  const [message, setMessage] = useState<AutomationStatus | null>(null);
  // A stored routine keeps its own bot. The operator is || and not ??, so an empty stored botId
  // also falls back to the bot from the props.
  const ownerId = routine?.botId || botId;
  const isCron = parseCron(expression) !== null;
  const isZone = isValidTimeZone(timeZone);
  // Spaces alone don't count as a name or a prompt. A running save also makes the form not ready,
  // which keeps a second submit from starting.
  const isReady = Boolean(name.trim() && prompt.trim() && isCron && isZone && ownerId && !isSaving);

  // Reads the engine at the time of the call, so a callback that continues after an await sees the
  // reloaded list and not the record of its render. It falls back to the prop if the list lacks
  // the routine, and gives null for a new one.
  const getRoutine = () => engine.get().routines.find(({ id }) => id === routine?.id) ?? routine;
  const loadSaved = async () => {
    if (routine) await engine.loadSection('routines');
    return toCronForm(getRoutine());
  };
  const save = async (event: FormEvent) => {
    event.preventDefault();
    // isReady already covers ownerId, but TypeScript can't tell that from a Boolean, so the second
    // test narrows it to a string for the request.
    if (!isReady || !ownerId) return;
    setSaving(true);
    setMessage(null);
    const isSaved = await form.save(loadSaved, async (fields) => {
      const latest = getRoutine();
      // This form has closed, because the routine got another kind of schedule in the meantime.
      if (latest && !cronScheduleOf(latest)) return false;
      // The form has no field for this, so it comes from the latest record: a routine that was
      // paused while the form was open stays paused. A new routine starts enabled.
      const enabled = latest?.enabled ?? true;
      const input = { ...fields, botId: ownerId, enabled };
      const result = await offlineAsFailure(
        routine
          ? updateCronRoutine(engine.api, routine.id, input)
          : createCronRoutine(engine.api, input),
      );
      if (!result.ok) {
        setMessage({ tone: 'danger', text: automationErrorText(result.status, result.error) });
      }
      return result.ok;
    });
    setSaving(false);
    if (!isSaved) return;
    // Not awaited, so the form closes at once and the list follows when the section has loaded.
    void engine.loadSection('routines');
    onClose();
  };
  // Cancelling gives up the input explicitly, since onClose by itself doesn't call discard.
  const cancel = () => {
    form.discard();
    onClose();
  };

  return (
    <form className="auto590-form" data-auto590-cron-form="" onSubmit={save}>
      <RestoredInput form={form} />
      <TextField
        label={t('Название')}
        data-auto590-cron-name=""
        maxLength={120}
        autoFocus
        value={name}
        onChange={(event) => form.change({ name: event.target.value })}
      />
      <OtherVersion form={form} field="name" isBusy={isSaving} />
      <div className="auto590-grid">
        <TextField
          label={t('Cron (5 полей)')}
          data-auto590-cron-expr=""
          spellCheck={false}
          value={expression}
          error={
            !isCron && (
              <span className="form-error" data-auto590-cron-invalid="">
                {t('Нужно 5 полей: минута час день месяц день-недели, например 0 9 * * 1-5')}
              </span>
            )
          }
          onChange={(event) => form.change({ expression: event.target.value })}
        />
        <TextField
          label={t('Часовой пояс')}
          data-auto590-cron-tz=""
          spellCheck={false}
          list="auto590-zones"
          value={timeZone}
          error={!isZone && t('Неизвестный часовой пояс, например Europe/Tallinn')}
          onChange={(event) => form.change({ timeZone: event.target.value })}
        />
        <datalist id="auto590-zones">
          {suggestedZones.map((zone) => (
            <option key={zone} value={zone} />
          ))}
        </datalist>
      </div>
      <TextArea
        label={t('Инструкции для бота')}
        data-auto590-cron-prompt=""
        maxLength={8000}
        placeholder={t('Что делать при каждом запуске — полными шагами')}
        value={prompt}
        onChange={(event) => form.change({ prompt: event.target.value })}
      />
      <OtherVersion form={form} field="prompt" isBusy={isSaving} />
      <AutomationStatusMessage message={message} />
      <footer>
        <Button type="submit" variant="primary" data-auto590-cron-save="" disabled={!isReady}>
          {isSaving && <Spinner />}
          {routine ? t('Сохранить') : t('Создать')}
        </Button>
        <Button variant="ghost" onClick={cancel}>
          {t('Отмена')}
        </Button>
      </footer>
    </form>
  );
}
