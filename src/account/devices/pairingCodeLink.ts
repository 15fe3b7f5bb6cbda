import { onCloudHost, pairingUrl } from '../../engine/client/addresses';
import type { RequestCore } from '../../engine/client/requestCore';
import { cancelPairing, createPairing } from '../../engine/endpoints/devices';
import { isLocalhostName } from '../../engine/hosts';
import type { PairingCode, PairingOptions } from '../../engine/records/workspaceTypes';

export const UNREACHABLE_TEXT =
  'Другие устройства пока не находят этот Tolva. Его владелец откроет им путь на своём компьютере: Настройки → Устройства → Телефон.';

export const isReachableByOthers = (address: string): boolean =>
  URL.canParse(address) && !isLocalhostName(new URL(address).hostname);

/**
 * Returns the link that the engine has sent with the code, or null if it only works on this
 * computer.
 */
export function getPairingCodeLink(
  { code, url }: Pick<PairingCode, 'code' | 'url'>,
  isCloud = onCloudHost(),
): string | null {
  if (isCloud) return pairingUrl(code, url);
  return url && isReachableByOthers(url) ? url : null;
}

/**
 * Creates a pairing code and its link. If the link only works on this computer, cancels the code
 * and returns null.
 */
export async function createPairingCodeWithLink(client: RequestCore, options: PairingOptions) {
  const code = await createPairing(client, options);
  const link = getPairingCodeLink(code);
  if (link || !code.url) return { code, link };
  await cancelPairing(client, code.id);
  return null;
}
