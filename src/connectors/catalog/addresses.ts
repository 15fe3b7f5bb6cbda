import { cloudOrigins } from '../../engine/client/addresses';
import { oauthCallbackPath } from '../../engine/connectors/oauthCallback';

// What a deployment sets when it builds the client. A service whose address is missing is not
// offered, and a link that is missing is not shown.

/** The MCP endpoint of the workspace's own concierge service. */
export const conciergeMcpUrl = import.meta.env.VITE_TOLVA_CONCIERGE_MCP || undefined;

export const tregMcpUrl = import.meta.env.VITE_TOLVA_TREG_MCP || undefined;

/** The project page of Craft Anything, with a slash at its end; links to the program must lie under it. */
export const craftAnythingPage: string = import.meta.env.VITE_TOLVA_CRAFT_PAGE ?? '';

/** Where a sign-in comes back to the cloud's own page; empty in a build without a cloud. */
export const cloudCallback = (): string => {
  const [origin] = cloudOrigins();
  return origin ? origin + oauthCallbackPath : '';
};
