import type { ServerLimitValues } from './providerTypes';

/** The limits of a workspace until its owner changes them. The settings show them in this order. */
export const SERVER_LIMIT_DEFAULTS: Readonly<ServerLimitValues> = Object.freeze({
  maxBots: 500,
  excludeArchivedBots: false,
  fileStorageGb: 10,
  maxFileSizeMb: 250,
  maxMcpServers: 300,
  maxSections: 300,
  maxRunningTurns: 10,
});
