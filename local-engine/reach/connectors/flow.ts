import type {
  OAuthClientProvider,
  OAuthDiscoveryState,
} from '@modelcontextprotocol/sdk/client/auth.js';
import type {
  OAuthClientInformationMixed,
  OAuthClientMetadata,
  OAuthTokens,
} from '@modelcontextprotocol/sdk/shared/auth.js';

/** A sign-in between its two halves, while the user is at the service. */
export interface Flow {
  state: string;
  startedAt: number;
  redirectUri: string;
  /** What to ask for; the choice of the service when absent. */
  scope?: string;
  client?: OAuthClientInformationMixed;
  discovery?: OAuthDiscoveryState;
  verifier?: string;
  page?: string;
  tokens?: OAuthTokens;
}

/** Each right once, as they stand in lists and in the words of a service. */
export const joinScopes = (...scopes: (string[] | string | undefined)[]): string[] => [
  ...new Set(
    scopes.flatMap((some = []) => (typeof some === 'string' ? (some.match(/\S+/g) ?? []) : some)),
  ),
];

/** As what Tolva registers itself at a service. */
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

/** What the library asks about a sign-in, and tells of it. */
export function providerOf(flow: Flow, hasOwnApp: boolean): OAuthClientProvider {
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
    // Whoever asks for a sign-in wants a new one, perhaps with another account.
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
