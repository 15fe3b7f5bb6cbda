import { publicOrigin } from '../../engine/client/addresses';

/**
 * The Terminal command that installs Tolva's program on a server. It is the same for all servers
 * and users, and contains no secrets.
 */
export const installCommand = (): string =>
  `curl -fsSL ${publicOrigin()}/install/vps-agent.sh | sh`;
