import { publicOrigin } from '../../engine/client/addresses';

/** The same command for all servers and users. It contains no secrets. */
export const installCommand = (): string =>
  `curl -fsSL ${publicOrigin()}/install/vps-agent.sh | sh`;
