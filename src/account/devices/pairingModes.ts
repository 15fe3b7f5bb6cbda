import type { CompanionState } from './companion';
import { homePairingLink, ownPairingLink, phonePairingLink, shownProblem } from './companion';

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
  const links = { tailscale: phonePairingLink, https: ownPairingLink, wifi: homePairingLink };
  return links[mode](state, code);
}

/** The best way that leads here. */
export const findWorkingMode = (state: CompanionState): PairingMode | null =>
  (['tailscale', 'wifi', 'https'] as const).find((one) => linkByMode(one, state, 'code')) ?? null;

/** The way by which a page has come, which another device can take as well. */
export function modeOfPage({ protocol, hostname }: Pick<Location, 'protocol' | 'hostname'>) {
  if (hostname.endsWith('.ts.net')) return 'tailscale';
  return protocol === 'https:' ? 'https' : 'wifi';
}

/** Why no phone could open the code. */
export function whyUnreachable(mode: PairingMode, state: CompanionState): string {
  if (mode === 'https') {
    return 'Своего адреса у этого Tolva пока нет. Впишите имя домена в TOLVA_HOSTS и запустите Tolva снова.';
  }
  return shownProblem(state) ?? 'Телефон пока не найдёт этот компьютер. Выберите другой способ.';
}
