/*
 * Builds the list of tool steps shown for a turn from engine events. Events that pass
 * `isToolEvent` go to `applyToolEvent`, which updates the step with the same id or appends one;
 * `cancelRunningSteps` then closes whatever is still running. Neither changes the list it
 * receives.
 */
import type { RuntimeEvent } from '../../../engine/records/types';
import { translate } from '../../../i18n/translate';
import type { ToolStep } from '../types';

const MAX_STEPS = 20;

export const isToolEvent = ({ type, itemType }: RuntimeEvent) =>
  /^item\.(?:started|completed|failed|cancell?ed)$/.test(type) && /tool/i.test(itemType ?? '');

function stepStatus({ type, status }: RuntimeEvent): ToolStep['status'] {
  if (type === 'item.started') return 'running';
  if (type === 'item.failed') return 'error';
  // A completed event without a status of its own counts as a success.
  return type === 'item.completed' ? (status ?? 'success') : 'cancelled';
}

export function applyToolEvent(steps: ToolStep[], event: RuntimeEvent, now: number): ToolStep[] {
  const id = event.itemId ?? event.eventId;
  const at = steps.findIndex((step) => step.id === id);
  // For a new id, `at` is -1 and `steps[-1]` is undefined, so `old` also tells whether the step is
  // known.
  const old = steps[at];
  const detail = event.detail ?? old?.detail;
  const step: ToolStep = {
    id,
    title: event.title ?? old?.title ?? translate('Рабочий шаг инструмента'),
    status: stepStatus(event),
    ...(detail && { detail }),
    startedAt: old?.startedAt ?? (event.startedAt || now),
    ...(event.type !== 'item.started' && { endedAt: event.endedAt ?? now }),
  };
  // An update keeps the step's place, while appending a 21st step drops the first.
  return old ? steps.with(at, step) : [...steps, step].slice(-MAX_STEPS);
}

/** Marks the steps as cancelled that are still running when their turn ends. */
export function cancelRunningSteps(steps: ToolStep[], event: RuntimeEvent): ToolStep[] {
  if (!steps.some((step) => step.status === 'running')) return steps;
  return steps.map((step) =>
    step.status === 'running'
      ? {
          ...step,
          status: 'cancelled',
          detail: step.detail ?? translate('Оборот завершился до результата этого шага'),
          endedAt: event.endedAt ?? event.startedAt,
        }
      : step,
  );
}
