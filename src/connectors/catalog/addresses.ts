import { cloudOrigins } from '../../engine/client/addresses';
import { oauthCallbackPath } from '../../engine/connectors/oauthCallback';

// These addresses are set when a deployment is built. Services and links without an address are
// not shown.

/** The MCP endpoint of the deployment's concierge service. */
export const conciergeMcpUrl = import.meta.env.VITE_TOLVA_CONCIERGE_MCP || undefined;

export const tregMcpUrl = import.meta.env.VITE_TOLVA_TREG_MCP || undefined;

/**
 * The project page of Craft Anything. It must end with a slash, because download links have to
 * start with it.
 */
export const craftAnythingPage: string = import.meta.env.VITE_TOLVA_CRAFT_PAGE ?? '';

/** Returns the OAuth callback URL of the cloud, or an empty string in a build without a cloud. */
export const getCloudCallbackUrl = (): string => {
  const [origin] = cloudOrigins();
  return origin ? origin + oauthCallbackPath : '';
};
