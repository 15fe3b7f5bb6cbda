/*
 * Builds the manifests of five read-only web APIs as plain objects. Small helpers describe single
 * parameters, `createGetEndpoint` combines them into an endpoint with its limits, and
 * `createManifest` adds host, version and authentication. The objects are created once at load,
 * and some parameter descriptions are shared between endpoints and manifests, so they must be
 * treated as immutable.
 */
import type {
  ConnectorMintManifest,
  MintEndpoint,
  MintInput,
} from '../../../engine/connectors/types';

// The order of the fields in this file must not change, because each manifest is converted to
// text and hashed.

type Location = MintInput['location'];
/**
 * The keys are parameter names. For a path parameter the key must equal the name in braces in
 * `pathTemplate`, which the type checker does not compare. The order of the keys also becomes part
 * of the hashed text.
 */
type Inputs = Record<string, MintInput>;

/**
 * Sets only an upper limit for the length. A limit of 3 for a currency therefore admits 'EUR', but
 * the schema alone would admit 'EU' too.
 */
const textInput = (location: Location, maxLength: number): MintInput => ({
  type: 'string',
  location,
  maxLength,
});
/**
 * Both limits are inclusive. They are plain numbers, so swapping them would still compile and
 * leave a range that no value fits.
 */
const integerInput = (location: Location, minimum: number, maximum: number): MintInput => ({
  type: 'integer',
  location,
  minimum,
  maximum,
});
/**
 * One object shared by every boolean parameter. Its location is the query, so such a parameter
 * stays optional unless its name is passed in `neededInQuery`.
 */
const booleanInput: MintInput = { type: 'boolean', location: 'query' };
/**
 * Shared by the Wise profile and Zendesk ticket ids. The range excludes zero and negative numbers,
 * and its upper end of twelve digits is still far below the largest integer that a JavaScript
 * number holds exactly.
 */
const idInput = integerInput('path', 1, 999_999_999_999);

/** Path parameters are always required. */
function createGetEndpoint(
  id: string,
  pathTemplate: string,
  [timeoutMs, maxBytes]: [number, number],
  properties: Inputs = {},
  neededInQuery: string[] = [],
): MintEndpoint {
  // The result follows the order of `properties`, not that of `neededInQuery`. For 'list_balances'
  // it is ['profileId'], because `types` is in the query and not named as needed; for
  // 'get_exchange_rates' it is ['source', 'target']. A needed name that is absent from
  // `properties` is dropped without an error.
  const required = Object.keys(properties).filter(
    (name) => properties[name]?.location === 'path' || neededInQuery.includes(name),
  );
  // Method and access are constants, so no caller can describe a writing endpoint with this
  // helper. `required` is written even when it is empty; leaving it out then would change the text
  // of the manifest and its hash.
  return {
    id,
    method: 'GET',
    access: 'read',
    pathTemplate,
    inputSchema: { type: 'object', properties, required },
    responseLimits: { timeoutMs, maxBytes },
  };
}

/**
 * The manifests contain the multiplied number of bytes: 64 * KB is 65,536 and 256 * KB is 262,144.
 */
const KB = 1024;

/**
 * `host` is used for both `baseUrl` and `allowedHosts`, so the two agree. It must come without a
 * scheme, and `basePath` must be empty or begin with a slash, since the parts are joined without a
 * separator.
 */
const createManifest = (
  serviceId: string,
  host: string,
  basePath: string,
  auth: ConnectorMintManifest['auth'],
  endpoints: MintEndpoint[],
): ConnectorMintManifest => ({
  serviceId,
  version: '1.0.0',
  baseUrl: `https://${host}${basePath}`,
  allowedHosts: [host],
  auth,
  endpoints,
});

/**
 * The base path is empty because the endpoints use different API versions: /v1, /v2 and /v4 are
 * part of each path template. Only the exchange rates need query parameters to be named as
 * required; the profile ids are required through their location.
 */
export const wise = createManifest(
  'wise-readonly',
  'api.wise.com',
  '',
  { type: 'bearer', envName: 'TOLVA_CM_WISE_API_TOKEN' },
  [
    createGetEndpoint('list_profiles', '/v2/profiles', [12_000, 128 * KB]),
    createGetEndpoint('list_balances', '/v4/profiles/{profileId}/balances', [12_000, 128 * KB], {
      profileId: idInput,
      types: textInput('query', 64),
    }),
    createGetEndpoint(
      'list_activities',
      '/v1/profiles/{profileId}/activities',
      [15_000, 256 * KB],
      {
        profileId: idInput,
        since: textInput('query', 40),
        until: textInput('query', 40),
        size: integerInput('query', 1, 100),
      },
    ),
    createGetEndpoint(
      'get_exchange_rates',
      '/v1/rates',
      [10_000, 64 * KB],
      { source: textInput('query', 3), target: textInput('query', 3) },
      ['source', 'target'],
    ),
  ],
);

export const flightAware = createManifest(
  'flightaware-aeroapi',
  'aeroapi.flightaware.com',
  '/aeroapi',
  { type: 'apiKeyHeader', envName: 'TOLVA_CM_FLIGHTAWARE_API_KEY', headerName: 'x-apikey' },
  [
    createGetEndpoint('get_flight_status', '/flights/{ident}', [12_000, 256 * KB], {
      ident: textInput('path', 32),
      start: textInput('query', 32),
      end: textInput('query', 32),
      max_pages: integerInput('query', 1, 3),
    }),
    createGetEndpoint('get_airport_info', '/airports/{airport_code}', [10_000, 64 * KB], {
      airport_code: textInput('path', 8),
    }),
    createGetEndpoint('get_airport_delays', '/airports/{airport_code}/delays', [10_000, 128 * KB], {
      airport_code: textInput('path', 8),
    }),
    createGetEndpoint('get_operator_info', '/operators/{operator_code}', [10_000, 64 * KB], {
      operator_code: textInput('path', 8),
    }),
  ],
);

/**
 * The slash at the end of each path is part of the template and so of the hashed text. The ids are
 * described as text of up to 64 characters, so the numeric limits of `idInput` do not apply to
 * them.
 */
export const eventbrite = createManifest(
  'eventbrite-readonly',
  'www.eventbriteapi.com',
  '/v3',
  { type: 'bearer', envName: 'TOLVA_CM_EVENTBRITE_API_TOKEN' },
  [
    createGetEndpoint('get_current_user', '/users/me/', [10_000, 64 * KB]),
    createGetEndpoint('list_organizations', '/users/me/organizations/', [10_000, 128 * KB]),
    createGetEndpoint('list_org_events', '/organizations/{org_id}/events/', [12_000, 256 * KB], {
      org_id: textInput('path', 64),
      status: textInput('query', 32),
      page_size: integerInput('query', 1, 50),
    }),
    createGetEndpoint('list_event_attendees', '/events/{event_id}/attendees/', [12_000, 256 * KB], {
      event_id: textInput('path', 64),
      status: textInput('query', 32),
    }),
  ],
);

/**
 * The host is an example that the user's own domain has to replace. It occurs in both `baseUrl`
 * and `allowedHosts`, so a manifest for another domain needs both changed, which also changes its
 * hash.
 */
export const n8n = createManifest(
  'n8n-readonly',
  'your-company.app.n8n.cloud',
  '/api/v1',
  { type: 'apiKeyHeader', envName: 'TOLVA_CM_N8N_API_KEY', headerName: 'X-N8N-API-KEY' },
  [
    createGetEndpoint('list_workflows', '/workflows', [12_000, 256 * KB], {
      active: booleanInput,
      limit: integerInput('query', 1, 100),
    }),
    createGetEndpoint('get_workflow', '/workflows/{id}', [12_000, 256 * KB], {
      id: textInput('path', 64),
    }),
    createGetEndpoint('list_executions', '/executions', [12_000, 256 * KB], {
      workflowId: textInput('query', 64),
      status: textInput('query', 32),
      limit: integerInput('query', 1, 50),
    }),
    createGetEndpoint('get_execution', '/executions/{id}', [15_000, 256 * KB], {
      id: textInput('path', 64),
      includeData: booleanInput,
    }),
  ],
);

/**
 * As with n8n, the host is an example and occurs in two fields. The suffix '.json' follows the
 * parameter directly, so ticket 42 gives '/api/v2/tickets/42.json'. `query` has to be named as
 * needed, because a search text in the query would otherwise be optional.
 */
export const zendesk = createManifest(
  'zendesk-support-readonly',
  'your-company.zendesk.com',
  '/api/v2',
  { type: 'bearer', envName: 'TOLVA_CM_ZENDESK_BEARER_TOKEN' },
  [
    createGetEndpoint('list_tickets', '/tickets.json', [12_000, 256 * KB], {
      page: integerInput('query', 1, 100),
      per_page: integerInput('query', 1, 50),
    }),
    createGetEndpoint('get_ticket', '/tickets/{ticket_id}.json', [10_000, 128 * KB], {
      ticket_id: idInput,
    }),
    createGetEndpoint(
      'search_support',
      '/search.json',
      [12_000, 256 * KB],
      { query: textInput('query', 256), per_page: integerInput('query', 1, 50) },
      ['query'],
    ),
    createGetEndpoint(
      'get_ticket_comments',
      '/tickets/{ticket_id}/comments.json',
      [12_000, 256 * KB],
      {
        ticket_id: idInput,
      },
    ),
  ],
);
