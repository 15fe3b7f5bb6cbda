/*
 * Renders the schedule part of the routine editor: tabs for the kind and, below them, only the
 * inputs which that kind uses. It keeps no state; each input reports its changed values through
 * onChange, and the editor marks them as a schedule edit. Choosing a tab changes nothing but the
 * kind, so the values of the hidden inputs remain in the form and reappear when the user switches
 * back.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { TextField } from '../../../shell/kit/TextField';
import { ChoiceGroup } from '../../avatar/studio/ChoiceGroup';
import { weekdays } from '../schedule';
import { type RoutineForm, SCHEDULE_KINDS, type ScheduleKind, toggleWeekday } from './routineForm';

/**
 * Source texts that go through t when rendered. The Record type makes a new schedule kind without
 * a label a type error.
 */
const kindLabels: Record<ScheduleKind, string> = {
  daily: 'Ежедневно',
  weekly: 'Еженедельно',
  interval: 'Интервал',
  cron: 'Cron',
  once: 'Один раз',
};

interface ScheduleFieldsProps {
  form: RoutineForm;
  /**
   * Receives only the changed values, as the inputs give them. The interval therefore arrives as a
   * string such as "7" and is checked when saving.
   */
  onChange: (change: Partial<RoutineForm>) => void;
}

/**
 * Shared by the daily and weekly kinds. The browser reports the time as 24-hour text such as 09:00
 * however it displays it, and an empty string once the field is cleared.
 */
function TimeField({ form: { time }, onChange }: ScheduleFieldsProps) {
  const { t } = useI18n();
  return (
    <TextField
      type="time"
      required
      label={t('Время')}
      value={time}
      onChange={(event) => onChange({ time: event.target.value })}
    />
  );
}

/**
 * Days are numbers with 0 for Sunday. With 1 to 5 chosen, a click on 3 reports 1, 2, 4 and 5. The
 * last day can be deselected too; an empty selection is only rejected on save. The buttons need
 * type="button", or a click would submit the editor's form.
 */
function WeekdayButtons({ form: { weekdays: chosen }, onChange }: ScheduleFieldsProps) {
  const { t } = useI18n();
  return (
    <fieldset className="routine-weekdays">
      <legend>{t('Дни недели')}</legend>
      {weekdays.map(({ day, label }) => (
        <button
          key={day}
          type="button"
          className={chosen.includes(day) ? 'is-selected' : undefined}
          aria-pressed={chosen.includes(day)}
          onClick={() => onChange({ weekdays: toggleWeekday(chosen, day) })}
        >
          {t(label)}
        </button>
      ))}
    </fieldset>
  );
}

/**
 * Nothing is checked while typing. On save, an expression with four fields or a blank time zone is
 * rejected, but an unknown zone name is not.
 */
function CronFields({ form, onChange }: ScheduleFieldsProps) {
  const { t } = useI18n();
  return (
    <div className="form-grid form-grid--two">
      <TextField
        label={t('Выражение Cron')}
        placeholder="0 9 * * 1-5"
        spellCheck={false}
        value={form.expression}
        onChange={(event) => onChange({ expression: event.target.value })}
      />
      <TextField
        label={t('Часовой пояс IANA')}
        placeholder="Europe/Tallinn"
        spellCheck={false}
        value={form.timeZone}
        onChange={(event) => onChange({ timeZone: event.target.value })}
      />
    </div>
  );
}

/**
 * The surrounding form is noValidate, so min, max and step only guide the number input: 7 minutes
 * can be saved although the step is 5, while 4 and 1441 are refused by validateRoutineForm.
 */
export function ScheduleFields(props: ScheduleFieldsProps) {
  const { t } = useI18n();
  const { form, onChange } = props;
  const { kind, everyMinutes, once } = form;
  return (
    <fieldset className="routine-editor-463__schedule">
      <legend>{t('Расписание')}</legend>
      <ChoiceGroup
        className="routine-schedule-tabs"
        itemClass="routine-schedule-tab"
        itemAttribute="data-schedule-kind"
        label={t('Расписание')}
        items={SCHEDULE_KINDS}
        chosen={kind}
        onChoose={(chosen) => onChange({ kind: chosen })}
      >
        {(item) => t(kindLabels[item])}
      </ChoiceGroup>
      {(kind === 'daily' || kind === 'weekly') && <TimeField {...props} />}
      {kind === 'weekly' && <WeekdayButtons {...props} />}
      {kind === 'weekly' && (
        <p className="field__hint">
          {t('Запусков в неделю: {value0}', { value0: form.weekdays.length })}
        </p>
      )}
      {kind === 'interval' && (
        <TextField
          type="number"
          inputMode="numeric"
          min={5}
          max={1440}
          step={5}
          label={t('Интервал в минутах')}
          hint={t('Каждые {value0} минут', { value0: everyMinutes })}
          value={everyMinutes}
          onChange={(event) => onChange({ everyMinutes: event.target.value })}
        />
      )}
      {kind === 'cron' && <CronFields {...props} />}
      {kind === 'once' && (
        <TextField
          type="datetime-local"
          label={t('Дата и время')}
          value={once}
          onChange={(event) => onChange({ once: event.target.value })}
        />
      )}
    </fieldset>
  );
}
