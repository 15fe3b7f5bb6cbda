import type { CompanionState } from './companion';
import { homePairingLink, phonePairingLink, shownProblem } from './companion';

export const PAIRING_CODE_TTL_MS = 180_000;

export type PairingMode = 'tailscale' | 'https' | 'wifi';

export const PAIRING_MODES: readonly { id: PairingMode; label: string; hint: string }[] = [
  {
    id: 'tailscale',
    label: 'Tailscale HTTPS',
    hint: 'Рекомендуем: телефон и компьютер в одной сети Tailscale — работает откуда угодно по HTTPS.',
  },
  {
    id: 'https',
    label: 'Свой HTTPS-адрес',
    hint: 'Если у компьютера есть свой домен с HTTPS (например, через роутер или сервер).',
  },
  {
    id: 'wifi',
    label: 'Та же сеть Wi-Fi',
    hint: 'Телефон и компьютер в одной домашней сети. Вне дома не сработает.',
  },
];

/** Where a code would lead by each way; a page at the engine's computer has no address for phones. */
export function linkByMode(mode: PairingMode, state: CompanionState, code: string): string | null {
  if (mode === 'tailscale') return phonePairingLink(state, code);
  return mode === 'wifi' ? homePairingLink(state, code) : null;
}

/** The first way that leads here, beginning with the wanted one. */
export const findWorkingMode = (wanted: PairingMode, state: CompanionState): PairingMode | null =>
  ([wanted, 'tailscale', 'wifi'] as const).find((mode) => linkByMode(mode, state, 'code')) ?? null;

/** Why no phone could open the code. */
export function whyUnreachable(mode: PairingMode, state: CompanionState): string {
  if (mode === 'https') {
    return 'Откройте Tolva по своему HTTPS-адресу и создайте код там: отсюда этот адрес не узнать.';
  }
  if (mode === 'wifi')
    return 'Включите выше «Та же сеть Wi‑Fi»: иначе телефон не найдёт компьютер.';
  return (
    shownProblem(state) ?? 'Включите выше Tailscale или Wi‑Fi: иначе телефон не найдёт компьютер.'
  );
}
