import type {
  ConnectorMintManifest,
  MintEndpoint,
  MintInput,
} from '../../../engine/connectors/types';

// The text of a manifest is hashed: the members of every record keep this order.

type Location = MintInput['location'];
type Inputs = Record<string, MintInput>;

const text = (location: Location, maxLength: number): MintInput => ({
  type: 'string',
  location,
  maxLength,
});
const whole = (location: Location, minimum: number, maximum: number): MintInput => ({
  type: 'integer',
  location,
  minimum,
  maximum,
});
const flag: MintInput = { type: 'boolean', location: 'query' };
const longId = whole('path', 1, 999_999_999_999);

/** What stands in the path is always needed. */
function get(
  id: string,
  pathTemplate: string,
  [timeoutMs, maxBytes]: [number, number],
  properties: Inputs = {},
  neededInQuery: string[] = [],
): MintEndpoint {
  const required = Object.keys(properties).filter(
    (name) => properties[name]?.location === 'path' || neededInQuery.includes(name),
  );
  return {
    id,
    method: 'GET',
    access: 'read',
    pathTemplate,
    inputSchema: { type: 'object', properties, required },
    responseLimits: { timeoutMs, maxBytes },
  };
}

const KB = 1024;

const manifest = (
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

export const wise = manifest(
  'wise-readonly',
  'api.wise.com',
  '',
  { type: 'bearer', envName: 'TOLVA_CM_WISE_API_TOKEN' },
  [
    get('list_profiles', '/v2/profiles', [12_000, 128 * KB]),
    get('list_balances', '/v4/profiles/{profileId}/balances', [12_000, 128 * KB], {
      profileId: longId,
      types: text('query', 64),
    }),
    get('list_activities', '/v1/profiles/{profileId}/activities', [15_000, 256 * KB], {
      profileId: longId,
      since: text('query', 40),
      until: text('query', 40),
      size: whole('query', 1, 100),
    }),
    get(
      'get_exchange_rates',
      '/v1/rates',
      [10_000, 64 * KB],
      { source: text('query', 3), target: text('query', 3) },
      ['source', 'target'],
    ),
  ],
);

export const flightAware = manifest(
  'flightaware-aeroapi',
  'aeroapi.flightaware.com',
  '/aeroapi',
  { type: 'apiKeyHeader', envName: 'TOLVA_CM_FLIGHTAWARE_API_KEY', headerName: 'x-apikey' },
  [
    get('get_flight_status', '/flights/{ident}', [12_000, 256 * KB], {
      ident: text('path', 32),
      start: text('query', 32),
      end: text('query', 32),
      max_pages: whole('query', 1, 3),
    }),
    get('get_airport_info', '/airports/{airport_code}', [10_000, 64 * KB], {
      airport_code: text('path', 8),
    }),
    get('get_airport_delays', '/airports/{airport_code}/delays', [10_000, 128 * KB], {
      airport_code: text('path', 8),
    }),
    get('get_operator_info', '/operators/{operator_code}', [10_000, 64 * KB], {
      operator_code: text('path', 8),
    }),
  ],
);

export const eventbrite = manifest(
  'eventbrite-readonly',
  'www.eventbriteapi.com',
  '/v3',
  { type: 'bearer', envName: 'TOLVA_CM_EVENTBRITE_API_TOKEN' },
  [
    get('get_current_user', '/users/me/', [10_000, 64 * KB]),
    get('list_organizations', '/users/me/organizations/', [10_000, 128 * KB]),
    get('list_org_events', '/organizations/{org_id}/events/', [12_000, 256 * KB], {
      org_id: text('path', 64),
      status: text('query', 32),
      page_size: whole('query', 1, 50),
    }),
    get('list_event_attendees', '/events/{event_id}/attendees/', [12_000, 256 * KB], {
      event_id: text('path', 64),
      status: text('query', 32),
    }),
  ],
);

export const n8n = manifest(
  'n8n-readonly',
  'your-company.app.n8n.cloud',
  '/api/v1',
  { type: 'apiKeyHeader', envName: 'TOLVA_CM_N8N_API_KEY', headerName: 'X-N8N-API-KEY' },
  [
    get('list_workflows', '/workflows', [12_000, 256 * KB], {
      active: flag,
      limit: whole('query', 1, 100),
    }),
    get('get_workflow', '/workflows/{id}', [12_000, 256 * KB], { id: text('path', 64) }),
    get('list_executions', '/executions', [12_000, 256 * KB], {
      workflowId: text('query', 64),
      status: text('query', 32),
      limit: whole('query', 1, 50),
    }),
    get('get_execution', '/executions/{id}', [15_000, 256 * KB], {
      id: text('path', 64),
      includeData: flag,
    }),
  ],
);

export const zendesk = manifest(
  'zendesk-support-readonly',
  'your-company.zendesk.com',
  '/api/v2',
  { type: 'bearer', envName: 'TOLVA_CM_ZENDESK_BEARER_TOKEN' },
  [
    get('list_tickets', '/tickets.json', [12_000, 256 * KB], {
      page: whole('query', 1, 100),
      per_page: whole('query', 1, 50),
    }),
    get('get_ticket', '/tickets/{ticket_id}.json', [10_000, 128 * KB], { ticket_id: longId }),
    get(
      'search_support',
      '/search.json',
      [12_000, 256 * KB],
      { query: text('query', 256), per_page: whole('query', 1, 50) },
      ['query'],
    ),
    get('get_ticket_comments', '/tickets/{ticket_id}/comments.json', [12_000, 256 * KB], {
      ticket_id: longId,
    }),
  ],
);
