// Collects the functions that validate the input on a connector card.

export { isPosixAbsPath, isWindowsAbsPath } from '../../engine/connectors/absolutePaths';
export { isLocalOrPrivateHost } from '../../engine/connectors/localHosts';
export { validateCraftProjectPath, validateWrapperPath } from './craftPaths';
export { validatePublicHttpsDomain } from './domains';
export {
  buildOAuthAppConfig,
  oauthRedirectUriFor,
  resolveOAuthClientSecret,
  validateOAuthClientId,
} from './oauthApp';
export { isReadOnlyScopeSet } from './scopes';
export { setupConsoleUrl, trustedInstallDocsUrl } from './trustedLinks';
export {
  bindApiKeyHeader,
  guessVaultItem,
  isVaultRefError,
  parseVaultRef,
  VAULT_ITEM_ID_RE,
  type VaultItem,
  vaultLabelFor,
} from './vaultRefs';
