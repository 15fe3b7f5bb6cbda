import type { CompanionState } from './companion';
import { httpsPairingLink, phonePairingLink, wifiPairingLink } from './companion';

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

/** Returns the pairing link for one mode, or null if the mode is not available. */
function getLinkByMode(mode: PairingMode, state: CompanionState, code: string): string | null {
  const links = { tailscale: phonePairingLink, https: httpsPairingLink, wifi: wifiPairingLink };
  return links[mode](state, code);
}

/** Returns the link for the selected mode, or else for the best available one. */
export function findPairingLink(
  mode: PairingMode,
  state: CompanionState,
  code: string,
): string | null {
  const order = [mode, 'tailscale', 'wifi', 'https'] as const;
  return order.map((one) => getLinkByMode(one, state, code)).find((link) => link !== null) ?? null;
}

/**
 * Returns the connection mode that matches the address of this page. Since this device could open
 * the page, others can use the same mode.
 */
export function getPageMode({ protocol, hostname }: Pick<Location, 'protocol' | 'hostname'>) {
  if (hostname.endsWith('.ts.net')) return 'tailscale';
  return protocol === 'https:' ? 'https' : 'wifi';
}

export const modeRequirements: Record<PairingMode, string> = {
  wifi: 'Телефон должен быть в той же сети Wi‑Fi, что и компьютер.',
  tailscale: 'На телефоне должен быть включён Tailscale.',
  https: 'Телефону нужен только интернет.',
};
