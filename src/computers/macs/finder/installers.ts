import { cloudOrigins } from '../../../engine/client/addresses';
import { bridgeOrigins } from '../../bridge/cloudAddress';
import type { BridgeVersionInfo } from './bridgeVersion';

export interface BridgeInstallers {
  pkg: string;
  dmg: string;
  /** Installs from the Terminal. */
  command: string;
}

/** Null where nobody has published any: this engine names a version only together with them. */
export function findInstallers(latest: BridgeVersionInfo | null): BridgeInstallers | null {
  if (!latest && cloudOrigins().length === 0) return null;
  const folder = `${bridgeOrigins()[0]}/updates/bridge`;
  return {
    pkg: `${folder}/Tolva-Bridge-macOS.pkg`,
    dmg: `${folder}/Tolva-Bridge-macOS.dmg`,
    command: `curl -fsSL ${folder}/start.sh | bash`,
  };
}
