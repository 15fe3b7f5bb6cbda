/*
 * Lists which engine client methods two groups of screens may call directly, and copies the listed
 * ones into a small object. The lists are checked against the client's type, so a renamed or
 * removed method fails to compile here. They also keep their literal names, which lets the result
 * type contain exactly the picked methods.
 */
import type { EngineClient } from '../../engine/client/EngineClient';

type Method = keyof EngineClient;

/** Calls that the settings screens make directly. */
export const settingsOperations = [
  'startProviderAuth',
  'getProviderAuth',
  'completeProviderAuth',
  'cancelProviderAuth',
  'signOutProvider',
  'startProviderTerminalAuth',
  'getProviderTerminalAuth',
  'addProviderAccount',
  'testProviderKey',
  'checkInstance',
  'refreshProviderModels',
  'patchInstance',
  'installProvider',
  'getProviderInstall',
  'getCliCandidates',
  'testCli',
  'updateMcpServer',
  'testMcpServer',
  'startMcpSignIn',
  'materializeStagingMintManifest',
  'getMintDesktopCapabilities675',
  'materializeMintDesktop675',
] as const satisfies Method[];

/** Calls that screens deep in the workspace make directly. */
export const workspaceOperations = [
  'uploadAttachment',
  'sendMessage',
  'attachmentUrl',
  'getThreadPage',
  'downloadMessageFile',
  'previewMessageFile',
  'submitWidget',
  'signInCardAction',
  'getSignInSavedLogins',
  'getSecretSaved',
  'saveCredential',
  'secretCardAction',
  'addSkillText',
  'addSkillSource',
  'getTolvaLimits',
  'patchTolvaLimits',
  'startBackup',
  'getBackupJob',
  'downloadBackup',
  'uploadBackup',
  'previewBackup',
  'restoreBackup',
  'exportTeamBackup',
] as const satisfies Method[];

/** The client's methods work alone, so a store can hand them on. */
export function pickOperations<Name extends Method>(
  api: EngineClient,
  names: readonly Name[],
): Pick<EngineClient, Name> {
  // The functions are copied without binding, so a listed method must not depend on `this` being
  // the client. The cast restores the key types that `Object.fromEntries` loses.
  return Object.fromEntries(names.map((name) => [name, api[name]])) as Pick<EngineClient, Name>;
}
