// Every check of what people type on a service's card. All are pure: no call, no storage, no clock.

export { isPosixAbsPath, isWindowsAbsPath } from '../../engine/connectors/absolutePaths';
export { isLocalOrPrivateHost } from '../../engine/connectors/localHosts';
export { validatePublicHttpsDomain } from './domains';
export { setupConsoleUrl, trustedInstallDocsUrl } from './links';
export {
  buildOAuthAppConfig,
  oauthRedirectUriFor,
  resolveOAuthClientSecret,
  validateOAuthClientId,
} from './oauthApp';
export { validateCraftProjectPath, validateWrapperPath } from './paths';
export { isReadOnlyScopeSet } from './scopes';
export {
  bindApiKeyHeader,
  guessVaultItem,
  isVaultRefError,
  parseVaultRef,
  VAULT_ITEM_ID_RE,
  type VaultItem,
  vaultLabelFor,
} from './vaultRefs';
