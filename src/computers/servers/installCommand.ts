import { publicOrigin } from '../../engine/client/addresses';

/** One line for every server and every user; it holds no secret. */
export const installCommand = (): string =>
  `curl -fsSL ${publicOrigin()}/install/vps-agent.sh | sh`;
