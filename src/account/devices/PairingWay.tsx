import { engineLocation } from '../../engine/client/addresses';
import { useI18n } from '../../i18n/I18nProvider';
import type { CompanionState } from './companion';
import { isForOthers } from './offeredLink';
import { linkByMode, type PairingMode } from './pairingModes';

interface PairingWayProps {
  mode: PairingMode;
  /** At the engine's own computer. Elsewhere a new device comes as this page did. */
  state: CompanionState | null | undefined;
}

export const phoneNeeds: Record<PairingMode, string> = {
  wifi: 'Телефон должен быть в той же сети Wi‑Fi, что и компьютер.',
  tailscale: 'На телефоне должен быть включён Tailscale.',
  https: 'Телефону нужен только интернет.',
};

/** What the phone needs, and which address it opens. */
export function PairingWay({ mode, state }: PairingWayProps) {
  const { t } = useI18n();
  const link =
    state === undefined ? engineLocation().origin : linkByMode(mode, state ?? {}, 'code');
  const address = link && isForOthers(link) ? new URL(link).origin : null;
  // One paragraph, so that what stands below stays in its place when the address becomes known.
  return (
    <p>
      {t(phoneNeeds[mode])} {address && t('Адрес для телефона: {value0}', { value0: address })}{' '}
      {!address &&
        state !== undefined &&
        mode === 'wifi' &&
        t('Tolva откроется в этой сети, но впустит только с кодом.')}
    </p>
  );
}
