import { cloudOrigins } from '../../../engine/client/addresses';
import { bridgeOrigins } from '../../bridge/bridgeUrls';
import type { BridgeVersionInfo } from './bridgeVersion';

export interface BridgeInstallers {
  pkg: string;
  dmg: string;
  /** The Terminal command that installs the app. */
  command: string;
}

/**
 * Returns null if there are no installers to download. A local engine reports a version only if
 * it has the installers too.
 */
export function findInstallers(latest: BridgeVersionInfo | null): BridgeInstallers | null {
  if (!latest && cloudOrigins().length === 0) return null;
  const folder = `${bridgeOrigins()[0]}/updates/bridge`;
  return {
    pkg: `${folder}/Tolva-Bridge-macOS.pkg`,
    dmg: `${folder}/Tolva-Bridge-macOS.dmg`,
    command: `curl -fsSL ${folder}/start.sh | bash`,
  };
}
