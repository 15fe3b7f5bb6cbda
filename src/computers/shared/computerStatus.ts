/*
 * Turns the state of a computer into short texts and colours for the interface. A badge describes
 * one computer in any status and may offer an action, while a summary exists only for a computer
 * that a bot can use. Summaries reuse the text and tone of the badge, except for a sleeping
 * computer.
 */
import { translate } from '../../i18n/translate';
import type { ComputerList, ComputerRecord, ComputerStatus } from './computerRecord';
import { strippedComputerLabel } from './computerRecord';

export type StatusTone = 'green' | 'grey' | 'orange' | 'blue' | 'red';

export interface StatusBadge {
  text: string;
  tone: StatusTone;
  action?: 'wake' | 'reconnect' | 'recheck';
  pulse?: boolean;
}

export function computerStatusBadge({
  status,
  screenMode,
}: Pick<ComputerRecord, 'status' | 'screenMode'>): StatusBadge {
  // Comes before the status, so a sleeping computer that asks for help shows the request and
  // offers no "wake" action.
  if (screenMode === 'HANDOVER_REQUESTED') {
    return { text: translate('Нужна твоя помощь'), tone: 'orange', pulse: true };
  }
  // There is no default case: under strict null checks, a new status without a case here fails to
  // compile.
  switch (status) {
    case 'online':
      return { text: translate('В сети'), tone: 'green', pulse: true };
    case 'sleeping':
      return { text: translate('Спит (проснётся за ~3–7 сек)'), tone: 'grey', action: 'wake' };
    case 'booting':
      return { text: translate('Запускается…'), tone: 'orange' };
    case 'takeover':
      return { text: translate('Ты управляешь'), tone: 'blue' };
    case 'paused':
      return { text: translate('На паузе'), tone: 'grey' };
    case 'offline':
      return { text: translate('Не в сети'), tone: 'grey', action: 'reconnect' };
    case 'quarantined':
      return { text: translate('Приостановлен — данные сохранены'), tone: 'red' };
    case 'error':
      return { text: translate('Не отвечает'), tone: 'red', action: 'recheck' };
  }
}

export interface ComputerSummary {
  computer: ComputerRecord;
  status: ComputerStatus;
  text: string;
  tone: StatusTone;
  /** The name of the computer, without its type. */
  label: string;
}

/** The statuses in which a bot can use a computer, from best to worst. */
const usableStatuses: ComputerStatus[] = ['online', 'takeover', 'booting', 'sleeping', 'paused'];

export function computerStatusLine(computer: ComputerRecord | undefined): ComputerSummary | null {
  // `findBest` passes undefined if no computer matches, which ends here as null.
  if (!computer || !usableStatuses.includes(computer.status)) return null;
  const { status } = computer;
  // The fixed screen mode keeps a request for help from replacing the text of the status.
  const { text, tone } =
    status === 'sleeping'
      ? { text: translate('Готов · спит до открытия'), tone: 'grey' as const }
      : computerStatusBadge({ status, screenMode: 'BOT_ACTIVE' });
  return { computer, status, text, tone, label: strippedComputerLabel(computer) };
}

/**
 * Returns the best usable computer of each kind: cloud computers and servers, the user's own
 * computers, and cloud browsers.
 */
export function summarizeComputers({ computers }: Pick<ComputerList, 'computers'>) {
  // Unusable computers must be filtered out before sorting, because `indexOf` gives -1 for them,
  // which would put them ahead of "online" at 0. Computers with equal status keep their order in
  // the list.
  const findBest = (matches: (computer: ComputerRecord) => boolean) =>
    computerStatusLine(
      computers
        .filter((one) => usableStatuses.includes(one.status) && matches(one))
        .toSorted((a, b) => usableStatuses.indexOf(a.status) - usableStatuses.indexOf(b.status))[0],
    );
  // A personal computer counts only while it is online or taken over, whereas a sleeping cloud
  // computer (index 3) can still be the best of its group.
  return {
    cloud: findBest(({ type }) => type === 'cloud_computer' || type === 'byo_vps'),
    local: findBest(
      ({ type, status }) =>
        type === 'personal_bridge' && (status === 'online' || status === 'takeover'),
    ),
    browser: findBest(({ type }) => type === 'cloud_browser'),
  };
}
