/*
 * Builds the OAuth settings for a service that needs the user's own registered app. The client id
 * is validated first, because whether a stored secret can be kept depends on comparing that id
 * with the old one. The secret then resolves to one of four kinds: kept, absent, a vault reference
 * or raw text. Scopes and the redirect URL are added last, and the first failed step ends the
 * build with its message.
 */
import type { ConnectorSpec } from '../../engine/connectors/types';
import { isLoopbackHost } from '../../engine/hosts';
import { connectorMessages } from '../catalog/messages';
import { isReadOnlyScopeSet } from './scopes';
import { fail, type ValidationResult } from './validationResult';
import { VAULT_ITEM_ID_RE, type VaultOptions } from './vaultRefs';

export type PageLocation = Pick<Location, 'hostname' | 'protocol'>;

/**
 * Printable ASCII without the space, which also excludes line breaks and non-Latin letters.
 */
const printablePattern = /^[\x21-\x7e]+$/;
const isVaultReference = (text: string) => /^vault:/i.test(text);

export function validateOAuthClientId(text = ''): ValidationResult<{ clientId: string }> {
  const clientId = text.trim();
  if (clientId === '') return fail(connectorMessages.enterClientId);
  if (/\s/.test(clientId)) return fail(connectorMessages.clientIdOneLine);
  if (isVaultReference(clientId)) return fail(connectorMessages.clientIdNoSecret);
  if (clientId.length > 512 || !printablePattern.test(clientId)) {
    return fail(connectorMessages.clientIdCharacters);
  }
  return { ok: true, clientId };
}

interface SecretOptions extends VaultOptions {
  required: boolean;
  /**
   * Whether the service is already set up as an MCP server, which may have a stored client
   * secret.
   */
  existing: boolean;
  /**
   * If this is omitted, a stored secret is assumed exactly when the service requires one.
   */
  existingHasSecret?: boolean;
  /** Undefined if the stored client id is unknown. */
  sameClientId?: boolean;
}

export type ClientSecret =
  /** Nothing is sent, and the engine keeps the secret that it has stored. */
  | { kind: 'keep'; secret: true }
  | { kind: 'none'; secret?: undefined }
  | { kind: 'vault'; secret: string; vaultKeyId: string }
  | { kind: 'raw'; secret: string };

/**
 * Handles an empty secret field. With a stored secret and the same or an unknown client id, the
 * secret is kept. If the id has changed, the stored secret is not reused: a required secret gives
 * an error, an optional one resolves to "none".
 */
function resolveEmptySecret(options: SecretOptions): ValidationResult<ClientSecret> {
  const { required, existing, existingHasSecret = required, sameClientId } = options;
  const isStored = existing && existingHasSecret;
  // Compares with false on purpose: undefined means the old client id is unknown, and that still
  // keeps the secret.
  if (isStored && sameClientId !== false) return { ok: true, kind: 'keep', secret: true };
  if (!required) return { ok: true, kind: 'none' };
  if (isStored) return fail(connectorMessages.clientIdChanged);
  // These options are compared with false, so an undefined value falls through to the general
  // message.
  if (options.vaultBinding === false) return fail(connectorMessages.enterSecret);
  if (options.vaultHasEntries === false) return fail(connectorMessages.addSecretFirst);
  return fail(connectorMessages.enterSecretRef);
}

export function resolveOAuthClientSecret(
  text: string,
  options: SecretOptions,
): ValidationResult<ClientSecret> {
  const secret = text.trim();
  if (secret === '') return resolveEmptySecret(options);
  // Has to come before the raw secret branch, since a reference is printable text and would
  // otherwise be accepted as the secret itself.
  if (isVaultReference(secret)) {
    if (options.vaultBinding === false) return fail(connectorMessages.secretRefUnavailable);
    // The prefix matches in any case and the id is lowercased, so "VAULT:Abc" is tested as "abc".
    // The returned reference is rebuilt with a lower-case prefix.
    const vaultKeyId = secret.slice('vault:'.length).toLowerCase();
    if (!VAULT_ITEM_ID_RE.test(vaultKeyId)) {
      const { addSecretFirst, pickSecretOrPaste } = connectorMessages;
      return fail(options.vaultHasEntries === false ? addSecretFirst : pickSecretOrPaste);
    }
    return { ok: true, kind: 'vault', secret: `vault:${vaultKeyId}`, vaultKeyId };
  }
  // A raw secret may have up to 4096 characters, against 512 for a client id.
  if (secret.length > 4096 || !printablePattern.test(secret)) {
    return fail(connectorMessages.secretOneLine);
  }
  return { ok: true, kind: 'raw', secret };
}

/**
 * Returns the URL to which the provider redirects after the sign-in. Undefined on the local
 * computer, where the engine uses an address of its own.
 */
export function oauthRedirectUriFor(
  { oauthApp }: ConnectorSpec,
  { protocol, hostname }: PageLocation,
): string | undefined {
  if (protocol !== 'https:' || isLoopbackHost(hostname)) return undefined;
  // An empty configured address also becomes undefined, so the payload gets no redirect URL.
  return oauthApp?.redirectUris.cloudHttps || undefined;
}

export interface OAuthAppInput extends VaultOptions {
  clientId?: string;
  clientSecret?: string;
  existing?: boolean;
  existingHasSecret?: boolean;
  existingClientId?: string;
  location?: PageLocation;
}

export interface OAuthAppConfig {
  clientId: string;
  /**
   * The value true stands for the secret that the engine has already stored; a string is a new
   * secret or a vault reference.
   */
  clientSecret?: string | true;
  scopes?: string[];
  redirectUri?: string;
}

export function buildOAuthAppConfig(
  spec: ConnectorSpec,
  input: OAuthAppInput,
): ValidationResult<{
  oauth: OAuthAppConfig;
  secretKind: ClientSecret['kind'];
  /**
   * Present only for a vault secret, and holds the bare id without the "vault:" prefix.
   */
  vaultKeys?: string[];
}> {
  const { id, authMode, oauthApp } = spec;
  if (authMode !== 'oauth_static_app' || !oauthApp) {
    return fail(`Коннектор ${id} не использует OAuth App.`);
  }
  const client = validateOAuthClientId(input.clientId);
  if (!client.ok) return client;
  const { clientId } = client;
  const { existing = false, existingHasSecret, existingClientId, location } = input;
  // The client id comparison has three outcomes. An unknown old id is passed as undefined and not
  // as false, because false would prevent a stored secret from being kept.
  const secret = resolveOAuthClientSecret(input.clientSecret ?? '', {
    required: oauthApp.clientSecretRequired,
    existing,
    existingHasSecret,
    sameClientId: existingClientId === undefined ? undefined : existingClientId === clientId,
    vaultBinding: input.vaultBinding,
    vaultHasEntries: input.vaultHasEntries,
  });
  if (!secret.ok) return secret;
  const { readOnlyScopes, sendScopesInOAuthPayload: sendsScopes } = oauthApp;
  // The scopes are checked only when they are sent. A set that is not read-only stops the build.
  if (sendsScopes && !isReadOnlyScopeSet(readOnlyScopes)) return fail(formatScopesError(id));

  // Without a page location no redirect URL is worked out, and the field is left out.
  const redirectUri = location && oauthRedirectUriFor(spec, location);
  // Optional fields are spread in only when they have a value, so absent ones do not appear as
  // keys. A kept secret yields clientSecret true, and the kind "none" yields no clientSecret. The
  // scopes are copied, so the caller cannot change the catalog's list through the result.
  return {
    ok: true,
    oauth: {
      clientId,
      ...(secret.secret && { clientSecret: secret.secret }),
      ...(sendsScopes && { scopes: [...readOnlyScopes] }),
      ...(redirectUri && { redirectUri }),
    },
    secretKind: secret.kind,
    ...(secret.kind === 'vault' && { vaultKeys: [secret.vaultKeyId] }),
  };
}

export const formatScopesError = (id: string): string =>
  `Набор прав ${id} не прошёл проверку «только чтение».`;
