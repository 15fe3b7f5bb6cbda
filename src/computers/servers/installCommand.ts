import { cloudOrigins } from '../../engine/client/addresses';

/** One line for every server and every user; it holds no secret. */
export const installCommand = (): string =>
  `curl -fsSL ${cloudOrigins()[0] ?? window.location.origin}/install/vps-agent.sh | sh`;
