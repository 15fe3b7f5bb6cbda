import { asRecord, asTrue } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';
import {
  type BridgePhase,
  bridgePhase,
  cleanShortText,
  type DesktopBridgeStatus,
} from './bridgeStatus';
import type { ActivePairing, PairingPurpose } from './runBridgePairing';

/**
 * The step of the setup that the bridge card shows. Whether this computer is linked is not stored
 * here, because the desktop app reports it.
 */
export type BridgeCardState =
  | { kind: 'idle' | 'tcc' | 'switching' }
  | ({ kind: 'pairing' } & ActivePairing)
  | { kind: 'error'; message: string; retry: PairingPurpose | 'close-old' | null };

export function bridgeCardPhase(
  card: BridgeCardState,
  status: DesktopBridgeStatus | null,
): BridgePhase | 'tcc' | 'pairing' {
  const phase = status ? bridgePhase(status) : 'disconnected';
  const isTakingOver = card.kind === 'pairing' && card.purpose === 'handoff';
  if (card.kind === 'switching' || (isTakingOver && phase === 'switching')) return 'switching';
  return card.kind === 'tcc' || card.kind === 'pairing' ? card.kind : phase;
}

/** The result of connecting the desktop app in place of the separate bridge app. */
export interface HandoffOutcome {
  ok: boolean;
  code: string | null;
}

export function parseHandoffOutcome(value: unknown): HandoffOutcome {
  const { ok, code } = asRecord(value);
  return { ok: asTrue(ok), code: cleanShortText(code) };
}

export function getHandoffErrorState(code: string | null): BridgeCardState {
  if (code === 'legacy_bridge_still_running') {
    const message = translate(
      'Старый Tolva Bridge ещё работает. Закройте его в меню-баре и нажмите «Повторить» — второе подключение мы не открываем.',
    );
    return { kind: 'error', message, retry: 'close-old' };
  }
  const message =
    code === 'welcome_timeout'
      ? translate('Tolva Cloud ещё не подтвердил переключение. Проверьте связь и повторите.')
      : translate('Не удалось переключиться. Отдельный Tolva Bridge продолжает работать.');
  return { kind: 'error', message, retry: 'handoff' };
}
