/*
 * Maps the states of the browser, of groups of computers and of the local machine to translated
 * texts and badge tones. The functions keep no state of their own: a state or reason goes in, a
 * string or a Badge comes out. desktopsBadge first merges two groups into one and leaves the
 * wording to computerGroupBadge, while localVmHint builds its advice on what containerRuntimeHint
 * reads from a problem text. States without a case of their own get a neutral "unknown" badge
 * instead of an error.
 */
import type { ComputerGroupSummary, ComputersOverview } from '../../engine/computersOverview';
import { translate } from '../../i18n/translate';
import type { PillTone } from '../../shell/kit/Pill';
import { type BrowserSettings, containerRuntimeHint, type ProxyCheck } from './browserSettings';

export interface Badge {
  tone: PillTone;
  text: string;
}

/**
 * Taken from the failing variant of ProxyCheck, so a reason added there is accepted here without a
 * second list to maintain.
 */
type ProxyProblem = Extract<ProxyCheck, { ok: false }>['reason'];

export function proxyErrorText(reason: ProxyProblem): string {
  switch (reason) {
    case 'scheme':
      return translate('Нужна схема socks5://');
    case 'auth':
      return translate('Логин и пароль в адресе не поддерживаются');
    case 'host':
      return translate('Проверьте адрес хоста');
    case 'port':
      return translate('Порт должен быть от 1 до 65535');
    // Reasons without a case of their own get the full pattern of a valid address.
    default:
      return translate('Введите адрес вида socks5://host:port');
  }
}

export function browserStateBadge(state: BrowserSettings['state']): Badge {
  switch (state) {
    case 'ready':
      return { tone: 'success', text: translate('Готов') };
    case 'off':
      return { tone: 'muted', text: translate('Выключен') };
    case 'installing':
      return { tone: 'brass', text: translate('Устанавливается…') };
    case 'no-chrome':
      return { tone: 'warning', text: translate('Нужен Google Chrome') };
    case 'not-installed':
      return { tone: 'warning', text: translate('Не установлен') };
    default:
      return { tone: 'muted', text: translate('Статус неизвестен') };
  }
}

export function computerGroupBadge({
  state,
  count,
}: Pick<ComputerGroupSummary, 'state' | 'count'>): Badge {
  // Problem and unknown are decided before the count is looked at: a group in the state problem
  // with a count of 3 shows the warning, not the number.
  if (state === 'problem') return { tone: 'warning', text: translate('Недоступно') };
  if (state === 'unknown') return { tone: 'muted', text: translate('Статус неизвестен') };
  // A count of 0 reads as not connected even if the state is ready, so the success badge never
  // shows a zero.
  return state === 'not-configured' || count === 0
    ? { tone: 'muted', text: translate('Не подключено') }
    : { tone: 'success', text: translate('Подключено: {value0}', { value0: count }) };
}

/** The badge for cloud desktops and the user's own servers together. */
export function desktopsBadge({ boxes, vps }: ComputersOverview): Badge {
  const count = boxes.count + vps.count;
  // Both groups must be unknown for the sum to be unknown. With one unknown, the other not
  // configured and no computers, the badge says not connected.
  const isUnknown = boxes.state === 'unknown' && vps.state === 'unknown';
  // A positive sum outweighs the states of both groups: 0 boxes and 2 servers give the success
  // badge with 2.
  if (count > 0) return computerGroupBadge({ state: 'ready', count });
  return computerGroupBadge({ state: isUnknown ? 'unknown' : 'not-configured', count });
}

/**
 * The default value lets a caller pass undefined, for example before the overview has loaded, and
 * get the unknown badge.
 */
export function localVmBadge(state: ComputersOverview['localVm']['state'] = 'unknown'): Badge {
  switch (state) {
    case 'problem':
      return { tone: 'warning', text: translate('Недоступно') };
    case 'running':
      return { tone: 'success', text: translate('Выполняется') };
    case 'stopped':
      return { tone: 'muted', text: translate('Остановлено') };
    case 'ready':
      return { tone: 'success', text: translate('Готов') };
    default:
      return { tone: 'muted', text: translate('Статус неизвестен') };
  }
}

/**
 * Returns what the user has to do before local desktops can run, or null if there is no problem.
 */
export function localVmHint(problem: string | null | undefined): string | null {
  // An empty string counts as no problem too.
  if (!problem) return null;
  const hint = containerRuntimeHint(problem);
  if (hint.key === 'start') {
    // Docker is matched in any letter case and has a fixed text; another runtime is inserted under
    // the name that the hint carries.
    return hint.runtime.toLowerCase() === 'docker'
      ? translate('Запустите Docker')
      : translate('Запустите {value0}', { value0: hint.runtime });
  }
  // A problem that is neither about starting nor installing is returned as it came, untranslated.
  return hint.key === 'install' ? translate('Установите Docker или Podman') : problem;
}
