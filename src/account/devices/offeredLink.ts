import { onCloudHost, pairingUrl } from '../../engine/client/addresses';
import { isLoopbackHost } from '../../engine/client/loopback';
import type { PairingCode } from '../../engine/records/workspaceTypes';

/** The link of a code as the engine gives it. One that leads to this computer alone helps no phone. */
export function offeredLink(
  { code, url }: Pick<PairingCode, 'code' | 'url'>,
  isCloud = onCloudHost(),
): string | null {
  if (isCloud) return pairingUrl(code, url);
  return url && URL.canParse(url) && !isLoopbackHost(new URL(url).hostname) ? url : null;
}
