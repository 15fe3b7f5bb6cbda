import { cloudOrigins, engineLocation } from '../../engine/client/addresses';

/**
 * The origins of the services that link computers to an account. Without a cloud this is the
 * engine of this page.
 */
export const bridgeOrigins = (): string[] => {
  const clouds = cloudOrigins();
  return clouds.length > 0 ? clouds : [engineLocation().origin];
};

/**
 * The host name that the interface shows for the cloud. A local engine has only an IP address, so
 * the product name replaces it.
 */
export function bridgeHostName(): string {
  const [cloud] = cloudOrigins();
  return cloud ? new URL(cloud).host : 'Tolva';
}

/** The page on which the signed-in user confirms the pairing code of a computer. */
export const pairMacPageUrl = (userCode: string): string =>
  `${bridgeOrigins()[0]}/pair-mac?${new URLSearchParams({ code: userCode, from: 'tolva-app' })}`;
