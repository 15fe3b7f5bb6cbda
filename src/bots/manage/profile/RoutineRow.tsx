/*
 * Draws one routine with its times, a button that runs it now and a switch that turns it on or
 * off. Both controls call the engine directly and keep no state here, so the row changes only when
 * the store delivers a new routine.
 */
import { Play } from 'lucide-react';
import type { Routine } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { IconButton } from '../../../shell/kit/IconButton';
import { Row } from '../../../shell/kit/Row';
import { Switch } from '../../../shell/kit/Switch';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { describeRoutineTimes, formatDayTime } from '../../automations/schedule';

interface RoutineRowProps {
  routine: Routine;
  onEdit: (() => void) | undefined;
}

export function RoutineRow({ routine, onEdit }: RoutineRowProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // Compares ids inside the selector, so a running action locks the controls of its own row and
  // not those of the others.
  const isBusy = useStore(engine, (state) => state.routineBusy === routine.id);
  const { name, enabled, nextRunAt } = routine;
  // A nextRunAt of null is dropped by the filter below, so no separator is left dangling after the
  // schedule.
  const times = [describeRoutineTimes(routine), nextRunAt && formatDayTime(nextRunAt)];
  // Puts the routine's name into the label, as in "Run now News", so that the same buttons in
  // different rows can be told apart.
  const withName = (action: string) => t('{value0} {value1}', { value0: action, value1: name });
  return (
    <Row
      as="article"
      isMultiline
      title={<strong>{name}</strong>}
      note={times.filter(Boolean).join(' · ')}
      press={onEdit && { onClick: onEdit }}
      actions={
        <>
          <IconButton
            label={withName(t('Запустить сейчас'))}
            disabled={isBusy}
            onClick={() => engine.runRoutine(routine)}
          >
            <Play aria-hidden="true" />
          </IconButton>
          <Switch
            label={withName(t('Рутина включена'))}
            checked={enabled}
            disabled={isBusy}
            onChange={() => engine.toggleRoutine(routine)}
          />
        </>
      }
    />
  );
}
