import type { CompanionState } from './companion';
import { homePairingLink, ownPairingLink, phonePairingLink } from './companion';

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
function linkByMode(mode: PairingMode, state: CompanionState, code: string): string | null {
  const links = { tailscale: phonePairingLink, https: ownPairingLink, wifi: homePairingLink };
  return links[mode](state, code);
}

/** The link by the chosen way, or by the best of those that are open. */
export function findLink(mode: PairingMode, state: CompanionState, code: string): string | null {
  const order = [mode, 'tailscale', 'wifi', 'https'] as const;
  return order.map((one) => linkByMode(one, state, code)).find((link) => link !== null) ?? null;
}

/** The way by which a page has come, which another device can take as well. */
export function modeOfPage({ protocol, hostname }: Pick<Location, 'protocol' | 'hostname'>) {
  if (hostname.endsWith('.ts.net')) return 'tailscale';
  return protocol === 'https:' ? 'https' : 'wifi';
}

/** What a phone needs for each of them. */
export const phoneNeeds: Record<PairingMode, string> = {
  wifi: 'Телефон должен быть в той же сети Wi‑Fi, что и компьютер.',
  tailscale: 'На телефоне должен быть включён Tailscale.',
  https: 'Телефону нужен только интернет.',
};
