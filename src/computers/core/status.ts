/*
 * Puts the status of a computer into words and a tone, and picks the computer to show for each
 * kind of place. computerStatusBadge knows every status, while computerStatusLine accepts only the
 * usable ones and borrows the badge's wording except for sleeping. summarizeComputers ranks the
 * list by the order of usable and passes the first match on, so a place without a usable computer
 * becomes null.
 */
import { translate } from '../../i18n/translate';
import type { ComputerList, ComputerRecord, ComputerStatus } from './records';
import { strippedComputerLabel } from './records';

export type StatusTone = 'green' | 'grey' | 'orange' | 'blue' | 'red';

export interface StatusBadge {
  text: string;
  tone: StatusTone;
  /**
   * Set only for sleeping, offline and error, and absent while the computer asks for help.
   */
  action?: 'wake' | 'reconnect' | 'recheck';
  pulse?: boolean;
}

export function computerStatusBadge({
  status,
  screenMode,
}: Pick<ComputerRecord, 'status' | 'screenMode'>): StatusBadge {
  // Comes before the status: a computer that is online and has requested a handover shows the call
  // for help, not that it is online.
  if (screenMode === 'HANDOVER_REQUESTED') {
    return { text: translate('Нужна твоя помощь'), tone: 'orange', pulse: true };
  }
  // There is no default, so under strict null checks TypeScript reports a status that is added
  // without a case.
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

export interface ComputerLine {
  computer: ComputerRecord;
  status: ComputerStatus;
  text: string;
  tone: StatusTone;
  /** Its own name, without its kind. */
  label: string;
}

/** The best first. */
const usable: ComputerStatus[] = ['online', 'takeover', 'booting', 'sleeping', 'paused'];

export function computerStatusLine(computer: ComputerRecord | undefined): ComputerLine | null {
  // Offline, quarantined and error give null, and so does the undefined that an empty selection
  // yields.
  if (!computer || !usable.includes(computer.status)) return null;
  const { status } = computer;
  // A sleeping computer is presented as ready, because it wakes when opened. For the rest, the
  // fixed BOT_ACTIVE keeps a handover request from replacing the status text.
  const { text, tone } =
    status === 'sleeping'
      ? { text: translate('Готов · спит до открытия'), tone: 'grey' as const }
      : computerStatusBadge({ status, screenMode: 'BOT_ACTIVE' });
  return { computer, status, text, tone, label: strippedComputerLabel(computer) };
}

/** The best computer of each kind of place. */
export function summarizeComputers({ computers }: Pick<ComputerList, 'computers'>) {
  // Sleeping, online and booting rank 3, 0 and 2, so online is taken. The sort is stable, so of
  // two equals the earlier in the list wins, and toSorted leaves the caller's array as it was.
  const best = (isMeant: (computer: ComputerRecord) => boolean) =>
    computerStatusLine(
      computers
        .filter((one) => usable.includes(one.status) && isMeant(one))
        .toSorted((a, b) => usable.indexOf(a.status) - usable.indexOf(b.status))[0],
    );
  // The local place is stricter than the others: a personal_bridge that is booting, sleeping or
  // paused gives null, while a cloud computer in the same status is still shown.
  return {
    cloud: best(({ type }) => type === 'cloud_computer' || type === 'byo_vps'),
    local: best(
      ({ type, status }) =>
        type === 'personal_bridge' && (status === 'online' || status === 'takeover'),
    ),
    browser: best(({ type }) => type === 'cloud_browser'),
  };
}
