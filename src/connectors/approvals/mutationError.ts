export interface MutationError {
  kind: 'session' | 'forbidden' | 'not_found' | 'conflict' | 'expired' | 'network';
  /** 0 when no answer came. */
  status: number;
  /** A key of the catalogue. */
  message: string;
}

type Reason = Omit<MutationError, 'status'>;

const turnedOff = 'Это подключение выключено, поэтому действие не выполнить.';

const forbidden = new Map([
  ['financial_mutations_blocked_separate_uid_required', 'Платежи в Tolva пока подтвердить нельзя.'],
  ['connector_revoked', turnedOff],
  ['connector_disabled', turnedOff],
  ['connector_not_registered', turnedOff],
  ['mutation_disabled_c9_required', turnedOff],
]);

const reasons = new Map<number, Reason>([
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
      forbidden.get(code ?? '') ??
      'Этой сессии действие недоступно. Обновите страницу и попробуйте снова.';
    return { kind: 'forbidden', status, message };
  }
  const reason = reasons.get(status) ?? {
    kind: 'network',
    message: 'Не удалось связаться с Tolva. Попробуйте ещё раз.',
  };
  return { ...reason, status };
}
