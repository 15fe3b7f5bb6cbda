import { isOneClickC9, type MutationIntent } from './intent';

export type StatusTone = 'neutral' | 'progress' | 'success' | 'warning' | 'danger';

/** The texts are keys of the catalogue. */
export type StatusView =
  | { kind: 'pending' }
  | { kind: 'unsupported' }
  | { kind: 'final'; tone: StatusTone; title: string; hint: string | null };

const final = (tone: StatusTone, title: string, hint: string | null = null): StatusView => ({
  kind: 'final',
  tone,
  title,
  hint,
});

const expiredView = final(
  'neutral',
  'Время на подтверждение вышло',
  'Попросите Tolva подготовить действие заново, если оно ещё нужно.',
);
const waitingView = final(
  'progress',
  'Подтверждено — ожидает продолжения в чате',
  'Напишите Tolva в чате, чтобы продолжить действие.',
);
const runningView = final(
  'progress',
  'Подтверждено — выполняется…',
  'Tolva продолжит сам; это окно можно закрыть.',
);

const finalViews = {
  in_flight: runningView,
  succeeded: final('success', 'Выполнено'),
  rejected_remote: final(
    'warning',
    'Сервис отклонил действие',
    'Повторной попытки не было. Tolva расскажет подробности в чате.',
  ),
  uncertain: final(
    'warning',
    'Результат не подтверждён — повтор заблокирован для защиты от дубля',
    'Проверьте результат в самом сервисе, прежде чем просить повторить.',
  ),
  expired: expiredView,
  denied: final('danger', 'Отклонено', 'Ничего не отправлено.'),
};

export function mutationStatusView(
  intent: MutationIntent,
  expired: boolean,
  awaitingChat = false,
): StatusView {
  switch (intent.status) {
    case 'pending_approval':
      if (expired) return expiredView;
      return { kind: isOneClickC9(intent) ? 'pending' : 'unsupported' };
    case 'approved':
      return awaitingChat ? waitingView : runningView;
    default:
      return finalViews[intent.status];
  }
}
