import { cloudOrigins, engineLocation } from '../../engine/client/addresses';

/** Where computers are linked to an account. Without a cloud the engine of this page does it. */
export const bridgeOrigins = (): string[] => {
  const clouds = cloudOrigins();
  return clouds.length > 0 ? clouds : [engineLocation().origin];
};

/** What people know the cloud by; an engine on their own computer has only a number. */
export function bridgeHostName(): string {
  const [cloud] = cloudOrigins();
  return cloud ? new URL(cloud).host : 'Tolva';
}

/** The page on which the signed-in user confirms the code of a computer. */
export const pairMacPageUrl = (userCode: string): string =>
  `${bridgeOrigins()[0]}/pair-mac?${new URLSearchParams({ code: userCode, from: 'tolva-app' })}`;
