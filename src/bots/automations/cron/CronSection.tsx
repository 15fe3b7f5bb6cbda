/*
 * Lists the routines that have a cron schedule and opens one form at a time, for a new routine or
 * for a listed one. The clicked routine is kept as a snapshot, but the form gets the current
 * record from the store as long as there is one. Closing removes the form synchronously and then
 * returns the focus to the button that opened it.
 */
import { Clock, Pencil, Plus } from 'lucide-react';
import { useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import type { Routine } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Row } from '../../../shell/kit/Row';
import { useStore } from '../../../shell/kit/useStore';
import { refuseOnLimitedDevice } from '../../../shell/screens/missingRights';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { cronScheduleOf } from '../schedule';
import { CronRoutineForm } from './CronRoutineForm';

/**
 * CronSection passes only routines that cronScheduleOf accepts, so cron is set here and the
 * optional chaining just satisfies the type. The attribute on the edit button is what close
 * searches for.
 */
function CronRow({ routine, onEdit }: { routine: Routine; onEdit: () => void }) {
  const { t } = useI18n();
  const { id, name } = routine;
  const cron = cronScheduleOf(routine);
  return (
    <Row
      as="li"
      data-auto590-cron-row={id}
      title={<strong>{name}</strong>}
      note={`${cron?.expression} · ${cron?.timeZone}`}
      actions={
        <Button variant="ghost" size="sm" data-auto590-cron-edit={id} onClick={onEdit}>
          <Pencil size={14} aria-hidden="true" />
          {t('Изменить')}
        </Button>
      }
    />
  );
}

/**
 * botId doesn't filter the list. It goes to the form, and without it the button for a new routine
 * is disabled.
 */
export function CronSection({ botId }: { botId: string | undefined }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const all = useStore(engine, (state) => state.routines);
  // The count waits for this flag, so that a list which hasn't loaded yet isn't presented as 0
  // routines.
  const isLoaded = useStore(engine, (state) => state.loadedSections.routines);
  // Null means closed. Another value doesn't guarantee a visible form, which is also hidden once
  // the current record has lost its cron schedule.
  const [editedRoutine, setEditedRoutine] = useState<Routine | 'new' | null>(null);
  const routines = all.filter(cronScheduleOf);
  // Null both for a closed form and for a new routine; the lookup below then finds nothing and
  // routine is null as well.
  const openedRoutine = editedRoutine === 'new' ? null : editedRoutine;
  // The routine may have been paused in the list above while the form is open.
  const routine = all.find(({ id }) => id === openedRoutine?.id) ?? openedRoutine;
  const section = useRef<HTMLElement>(null);
  const close = () => {
    // The button for a new routine is rendered again only after the form has closed.
    flushSync(() => setEditedRoutine(null));
    // Searched by attribute after the flush, because the button for a new routine is then a new
    // element. If the row has disappeared, nothing matches and the focus isn't moved.
    const opener = openedRoutine
      ? `[data-auto590-cron-edit="${openedRoutine.id}"]`
      : '[data-auto590-cron-new]';
    section.current?.querySelector<HTMLElement>(opener)?.focus();
  };
  return (
    <section ref={section} className="auto590-section" data-auto590-cron="">
      <header>
        <h3>
          <Clock aria-hidden="true" />
          <span>
            {t('По расписанию (cron)')}
            {isLoaded && <small>{` · ${routines.length}`}</small>}
          </span>
        </h3>
        {!editedRoutine && (
          <Button
            size="sm"
            data-auto590-cron-new=""
            disabled={!botId}
            onClick={() => refuseOnLimitedDevice(engine) || setEditedRoutine('new')}
          >
            <Plus size={14} aria-hidden="true" />
            {t('Новая запись')}
          </Button>
        )}
      </header>
      <p className="auto590-hint">
        {t('Для тех, кто пишет время выражением cron. Обычное расписание задаёт «Создать рутину».')}
      </p>
      {routines.length > 0 && (
        <ul className="rows">
          {routines.map((routine) => (
            <CronRow key={routine.id} routine={routine} onEdit={() => setEditedRoutine(routine)} />
          ))}
        </ul>
      )}
      {editedRoutine && (!routine || cronScheduleOf(routine)) && (
        <CronRoutineForm
          key={openedRoutine?.id ?? 'new'}
          routine={routine}
          botId={botId}
          onClose={close}
        />
      )}
    </section>
  );
}
