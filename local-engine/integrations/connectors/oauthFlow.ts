import type {
  OAuthClientProvider,
  OAuthDiscoveryState,
} from '@modelcontextprotocol/sdk/client/auth.js';
import type {
  OAuthClientInformationMixed,
  OAuthClientMetadata,
  OAuthTokens,
} from '@modelcontextprotocol/sdk/shared/auth.js';

/** The saved state of an OAuth sign-in while the user is at the service. */
export interface OAuthFlow {
  state: string;
  startedAt: number;
  redirectUri: string;
  /** The requested scopes. If absent, the service chooses. */
  scope?: string;
  client?: OAuthClientInformationMixed;
  discovery?: OAuthDiscoveryState;
  verifier?: string;
  page?: string;
  tokens?: OAuthTokens;
}

/** Merges scopes from lists and space-separated strings, without duplicates. */
export const joinScopes = (...scopes: (string[] | string | undefined)[]): string[] => [
  ...new Set(
    scopes.flatMap((some = []) => (typeof some === 'string' ? (some.match(/\S+/g) ?? []) : some)),
  ),
];

export const clientMetadata = (
  redirectUri: string,
  scope?: string,
  methods: string[] = ['none'],
): OAuthClientMetadata => ({
  client_name: 'Tolva',
  redirect_uris: [redirectUri],
  grant_types: ['authorization_code', 'refresh_token'],
  response_types: ['code'],
  token_endpoint_auth_method: methods.includes('none') ? 'none' : methods[0],
  scope,
});

/**
 * Creates the object through which the sign-in of the MCP SDK reads and changes the saved `flow`.
 */
export function createOAuthProvider(flow: OAuthFlow, hasOwnApp: boolean): OAuthClientProvider {
  const methods =
    flow.discovery?.authorizationServerMetadata?.token_endpoint_auth_methods_supported;
  return {
    redirectUrl: flow.redirectUri,
    clientMetadata: clientMetadata(flow.redirectUri, flow.scope, methods),
    state: () => flow.state,
    clientInformation: () => flow.client,
    ...(!hasOwnApp && {
      saveClientInformation(client) {
        flow.client = client;
      },
    }),
    // Existing tokens are ignored, because the user may want to sign in with another account.
    tokens: () => undefined,
    saveTokens(tokens) {
      flow.tokens = tokens;
    },
    redirectToAuthorization(page) {
      flow.page = page.href;
    },
    saveCodeVerifier(verifier) {
      flow.verifier = verifier;
    },
    codeVerifier: () => flow.verifier ?? '',
    saveDiscoveryState(discovery) {
      flow.discovery = discovery;
    },
    discoveryState: () => flow.discovery,
  };
}
