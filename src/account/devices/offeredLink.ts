import { onCloudHost, pairingUrl } from '../../engine/client/addresses';
import type { RequestCore } from '../../engine/client/requestCore';
import { cancelPairing, createPairing } from '../../engine/endpoints/devices';
import { isLocalhostName } from '../../engine/isLocalhostName';
import type { PairingCode, PairingOptions } from '../../engine/records/workspaceTypes';

export const NO_WAY_HERE =
  'Другие устройства пока не находят этот Tolva. Его владелец откроет им путь на своём компьютере: Настройки → Устройства → Телефон.';

/** Whether another device finds an address. */
export const isForOthers = (address: string): boolean =>
  URL.canParse(address) && !isLocalhostName(new URL(address).hostname);

/** The link of a code as the engine gives it. One that leads to this computer alone helps no phone. */
export function offeredLink(
  { code, url }: Pick<PairingCode, 'code' | 'url'>,
  isCloud = onCloudHost(),
): string | null {
  if (isCloud) return pairingUrl(code, url);
  return url && isForOthers(url) ? url : null;
}

/** A code and its link. Null, and no code stays open, where no other device would find its way. */
export async function offerCode(client: RequestCore, options: PairingOptions) {
  const code = await createPairing(client, options);
  const link = offeredLink(code);
  if (link || !code.url) return { code, link };
  await cancelPairing(client, code.id);
  return null;
}
