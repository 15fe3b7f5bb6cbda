export interface MutationError {
  kind: 'session' | 'forbidden' | 'not_found' | 'conflict' | 'expired' | 'network';
  /** 0 if there was no response. */
  status: number;
  /** A translation key. */
  message: string;
}

type ErrorReason = Omit<MutationError, 'status'>;

const connectorOffMessage = 'Это подключение выключено, поэтому действие не выполнить.';

const forbiddenMessages = new Map([
  ['financial_mutations_blocked_separate_uid_required', 'Платежи в Tolva пока подтвердить нельзя.'],
  ['connector_revoked', connectorOffMessage],
  ['connector_disabled', connectorOffMessage],
  ['connector_not_registered', connectorOffMessage],
  ['mutation_disabled_c9_required', connectorOffMessage],
]);

const reasonsByStatus = new Map<number, ErrorReason>([
  [
    401,
    {
      kind: 'session',
      message: 'Сессия Tolva закончилась. Войдите снова, чтобы подтвердить действие.',
    },
  ],
  [
    404,
    { kind: 'not_found', message: 'Запрос на подтверждение не найден. Возможно, ссылка устарела.' },
  ],
  [
    409,
    {
      kind: 'conflict',
      message: 'Это действие уже обработано, повторно подтверждать не нужно.',
    },
  ],
  [410, { kind: 'expired', message: 'Время на подтверждение вышло' }],
]);

export function mutationErrorInfo(status: number, code?: string): MutationError {
  if (status === 403) {
    const message =
      forbiddenMessages.get(code ?? '') ??
      'Этой сессии действие недоступно. Обновите страницу и попробуйте снова.';
    return { kind: 'forbidden', status, message };
  }
  const reason = reasonsByStatus.get(status) ?? {
    kind: 'network',
    message: 'Не удалось связаться с Tolva. Попробуйте ещё раз.',
  };
  return { ...reason, status };
}
