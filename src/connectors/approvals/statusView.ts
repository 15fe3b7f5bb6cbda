/*
 * Maps the state of a mutation intent to what is shown for it: a pending or unsupported marker, or
 * a final text with a tone and an optional hint. Two statuses depend on more than their name and
 * are resolved in code; the rest are looked up in a table of ready views.
 */
import { isOneClickC9, type MutationIntent } from './intent';

export type StatusTone = 'neutral' | 'progress' | 'success' | 'warning' | 'danger';

/** `title` and `hint` are translation keys. */
export type StatusView =
  | { kind: 'pending' }
  | { kind: 'unsupported' }
  | { kind: 'final'; tone: StatusTone; title: string; hint: string | null };

const createFinalView = (
  tone: StatusTone,
  title: string,
  hint: string | null = null,
): StatusView => ({
  kind: 'final',
  tone,
  title,
  hint,
});

const expiredView = createFinalView(
  'neutral',
  'Время на подтверждение вышло',
  'Попросите Tolva подготовить действие заново, если оно ещё нужно.',
);
const waitingView = createFinalView(
  'progress',
  'Подтверждено — ожидает продолжения в чате',
  'Напишите Tolva в чате, чтобы продолжить действие.',
);
const runningView = createFinalView(
  'progress',
  'Подтверждено — выполняется…',
  'Tolva продолжит сам; это окно можно закрыть.',
);

/**
 * Holds the statuses that need no extra flag. The `default` branch indexes it with what is left of
 * the union after the two cases, so a newly added status needs an entry here.
 */
const viewsByStatus = {
  in_flight: runningView,
  succeeded: createFinalView('success', 'Выполнено'),
  rejected_remote: createFinalView(
    'warning',
    'Сервис отклонил действие',
    'Повторной попытки не было. Tolva расскажет подробности в чате.',
  ),
  uncertain: createFinalView(
    'warning',
    'Результат не подтверждён — повтор заблокирован для защиты от дубля',
    'Проверьте результат в самом сервисе, прежде чем просить повторить.',
  ),
  expired: expiredView,
  denied: createFinalView('danger', 'Отклонено', 'Ничего не отправлено.'),
};

export function mutationStatusView(
  intent: MutationIntent,
  expired: boolean,
  awaitingChat = false,
): StatusView {
  switch (intent.status) {
    case 'pending_approval':
      // The expiry flag counts only while approval is pending; an approved intent goes on to show
      // its progress.
      if (expired) return expiredView;
      return { kind: isOneClickC9(intent) ? 'pending' : 'unsupported' };
    case 'approved':
      return awaitingChat ? waitingView : runningView;
    default:
      return viewsByStatus[intent.status];
  }
}
