import { onCloudHost, pairingUrl } from '../../engine/client/addresses';
import type { RequestCore } from '../../engine/client/core';
import { isLoopbackHost } from '../../engine/client/loopback';
import { cancelPairing, createPairing } from '../../engine/endpoints/devices';
import type { PairingCode, PairingOptions } from '../../engine/records/workspaceTypes';

export const NO_WAY_HERE =
  'Другие устройства пока не находят этот Tolva. Создайте код на его компьютере: Настройки → Устройства → Телефон.';

/** Whether an address has a name for others. */
export const isForOthers = (address: string): boolean =>
  URL.canParse(address) && !isLoopbackHost(new URL(address).hostname);

/** Whether only other browsers of the same computer find it: names below localhost stay there. */
export const isForBrowsersHere = (address: string): boolean =>
  URL.canParse(address) && new URL(address).hostname.endsWith('.localhost');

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
