// All validators for the input on a connector card. They are pure functions.

export { isPosixAbsPath, isWindowsAbsPath } from '../../engine/connectors/absolutePaths';
export { isLocalOrPrivateHost } from '../../engine/connectors/localHosts';
export { validatePublicHttpsDomain } from './domains';
export { setupConsoleUrl, trustedInstallDocsUrl } from './trustedLinks';
export {
  buildOAuthAppConfig,
  oauthRedirectUriFor,
  resolveOAuthClientSecret,
  validateOAuthClientId,
} from './oauthApp';
export { validateCraftProjectPath, validateWrapperPath } from './craftPaths';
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
