import type { ConnectorSpec } from '../../engine/connectors/types';
import { connectorMessages } from '../catalog/messages';
import { type Outcome, refuse } from './outcome';
import { isReadOnlyScopeSet } from './scopes';
import { VAULT_ITEM_ID_RE, type VaultOptions } from './vaultRefs';

export type PageLocation = Pick<Location, 'hostname' | 'protocol'>;

const printable = /^[\x21-\x7e]+$/;
const isVaultText = (text: string) => /^vault:/i.test(text);

export function validateOAuthClientId(text = ''): Outcome<{ clientId: string }> {
  const clientId = text.trim();
  if (clientId === '') return refuse(connectorMessages.enterClientId);
  if (/\s/.test(clientId)) return refuse(connectorMessages.clientIdOneLine);
  if (isVaultText(clientId)) return refuse(connectorMessages.clientIdNoSecret);
  if (clientId.length > 512 || !printable.test(clientId)) {
    return refuse(connectorMessages.clientIdCharacters);
  }
  return { ok: true, clientId };
}

interface SecretOptions extends VaultOptions {
  required: boolean;
  /** The service has a server already, which may hold a secret. */
  existing: boolean;
  existingHasSecret?: boolean;
  /** Absent where the stored client id is not known. */
  sameClientId?: boolean;
}

export type ClientSecret =
  /** The engine keeps the one that it has. */
  | { kind: 'keep'; secret: true }
  | { kind: 'none'; secret?: undefined }
  | { kind: 'vault'; secret: string; vaultKeyId: string }
  | { kind: 'raw'; secret: string };

function resolveEmptySecret(options: SecretOptions): Outcome<ClientSecret> {
  const { required, existing, existingHasSecret = required, sameClientId } = options;
  const isStored = existing && existingHasSecret;
  if (isStored && sameClientId !== false) return { ok: true, kind: 'keep', secret: true };
  if (!required) return { ok: true, kind: 'none' };
  if (isStored) return refuse(connectorMessages.clientIdChanged);
  if (options.vaultBinding === false) return refuse(connectorMessages.enterSecret);
  if (options.vaultHasEntries === false) return refuse(connectorMessages.addSecretFirst);
  return refuse(connectorMessages.enterSecretRef);
}

export function resolveOAuthClientSecret(
  text: string,
  options: SecretOptions,
): Outcome<ClientSecret> {
  const secret = text.trim();
  if (secret === '') return resolveEmptySecret(options);
  if (isVaultText(secret)) {
    if (options.vaultBinding === false) return refuse(connectorMessages.secretRefUnavailable);
    const vaultKeyId = secret.slice('vault:'.length).toLowerCase();
    if (!VAULT_ITEM_ID_RE.test(vaultKeyId)) {
      const { addSecretFirst, pickSecretOrPaste } = connectorMessages;
      return refuse(options.vaultHasEntries === false ? addSecretFirst : pickSecretOrPaste);
    }
    return { ok: true, kind: 'vault', secret: `vault:${vaultKeyId}`, vaultKeyId };
  }
  if (secret.length > 4096 || !printable.test(secret)) {
    return refuse(connectorMessages.secretOneLine);
  }
  return { ok: true, kind: 'raw', secret };
}

/** On this computer the engine's own loopback callback holds. */
export function oauthRedirectUriFor(
  { oauthApp }: ConnectorSpec,
  { protocol, hostname }: PageLocation,
): string | undefined {
  const host = hostname.trim().toLowerCase();
  const isHere = ['127.0.0.1', 'localhost', '::1', '[::1]'].includes(host);
  if (protocol !== 'https:' || isHere) return undefined;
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
  clientSecret?: string | true;
  scopes?: string[];
  redirectUri?: string;
}

export function buildOAuthAppConfig(
  spec: ConnectorSpec,
  input: OAuthAppInput,
): Outcome<{ oauth: OAuthAppConfig; secretKind: ClientSecret['kind']; vaultKeys?: string[] }> {
  const { id, authMode, oauthApp } = spec;
  if (authMode !== 'oauth_static_app' || !oauthApp) {
    return refuse(`Коннектор ${id} не использует OAuth App.`);
  }
  const client = validateOAuthClientId(input.clientId);
  if (!client.ok) return client;
  const { clientId } = client;
  const { existing = false, existingHasSecret, existingClientId, location } = input;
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
  if (sendsScopes && !isReadOnlyScopeSet(readOnlyScopes)) return refuse(scopesRefused(id));

  const redirectUri = location && oauthRedirectUriFor(spec, location);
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

export const scopesRefused = (id: string): string =>
  `Набор прав ${id} не прошёл проверку «только чтение».`;
