// @vitest-environment jsdom
import { expect, it } from 'vitest';
import type { ConnectedService, McpServer } from '../../engine/records/workspaceTypes';
import { connectorCatalog } from '../catalog/catalog';
import { buildAppRows, tileColour } from './buildAppRows';

/**
 * Connected by default, so a test names only what differs. The id doubles as the name.
 */
const service = (id: string, more: Partial<ConnectedService> = {}): ConnectedService => ({
  id,
  name: id,
  connected: true,
  pending: false,
  ...more,
});
/**
 * Enabled and without authState or healthStatus by default, which describeServerTrouble reports as
 * no trouble.
 */
const server = (id: string, more: Partial<McpServer> = {}): McpServer => ({
  id,
  name: id,
  enabled: true,
  scope: 'team',
  hasApps: false,
  ...more,
});
const build = (change: Partial<Parameters<typeof buildAppRows>[0]> = {}) =>
  buildAppRows({ connections: [], servers: [], language: 'en', mailboxes: [], ...change });
/**
 * Returns a list, so that a missing row shows up as [] and a duplicate as two entries. The id is
 * compared with its case, which tells the row of a connection from the built-in tile.
 */
const statusIn = (rows: ReturnType<typeof build>, id: string) =>
  rows.filter((row) => row.id === id).map(({ status }) => status);

it('lists each app once, with promoted aggregators before the rest', () => {
  const rows = build();
  const ids = rows.map(({ id }) => id);
  expect(new Set(ids).size).toBe(ids.length);
  expect(ids).toEqual(expect.arrayContaining(connectorCatalog.map(({ id }) => id)));
  expect(ids.slice(0, 7)).toEqual([
    'google-gmail',
    'google-calendar',
    'google-drive',
    'google-docs',
    'google-sheets',
    'other-email',
    expect.stringMatching(/^(treg|zapier)$/),
  ]);
  expect(ids.indexOf('ifttt')).toBeLessThan(ids.indexOf('canva'));
  expect(ids.indexOf('canva')).toBeLessThan(ids.indexOf('notion'));
});

it('shows each service in one row with its status, however it is connected', () => {
  // Each entry takes a different path through buildAppRows: a connection in place of a tile, a
  // pending one, one with a vendor's name, and servers that are matched to an app by id, matched
  // by name, or not matched at all.
  const rows = build({
    connections: [
      service('Google-Gmail'),
      service('canva', { connected: false, pending: true }),
      service('composio'),
    ],
    servers: [
      server('notion'),
      server('gd', { name: 'google-drive', enabled: false, authState: 'signed-in' }),
      server('my-own', { enabled: false }),
      server('vercel', { authState: 'key' }),
      server('silent', { healthStatus: 'failed' }),
      server('resting', { healthStatus: 'degraded' }),
    ],
    mailboxes: ['ada@example.org'],
  });
  // The connection replaces the built-in tile although the case differs, and its row keeps the
  // connection's own spelling.
  expect(statusIn(rows, 'google-gmail')).toEqual([]);
  expect(statusIn(rows, 'Google-Gmail')).toEqual(['connected']);
  expect(statusIn(rows, 'canva')).toEqual(['pending']);
  expect(statusIn(rows, 'composio')).toEqual([]);
  expect(statusIn(rows, 'notion')).toEqual(['connected']);
  // The server "gd" is matched to the tile by its name. It is signed in but not enabled, hence
  // "off", and its own id must not produce a second row.
  expect(statusIn(rows, 'google-drive')).toEqual(['off']);
  expect(statusIn(rows, 'gd')).toEqual([]);
  expect(statusIn(rows, 'github')).toEqual(['connect']);
  // The server is enabled, but the service rejects its key.
  expect(rows.find(({ id }) => id === 'vercel')).toMatchObject({
    status: 'connected',
    trouble: 'This server needs a key.',
  });
  // Only servers that match no app get the category 'mcp'. A disabled one reports no trouble.
  expect(rows.filter(({ cat }) => cat === 'mcp')).toMatchObject([
    { id: 'my-own', status: 'connect', description: 'Shared MCP', trouble: undefined },
    { id: 'silent', status: 'connected', trouble: "Doesn't work" },
    { id: 'resting', status: 'connected', degraded67: true },
  ]);
  // No server exists for this app, so the status is the fallback for services with a sign-in page.
  expect(statusIn(rows, 'linear')).toEqual(['authorize']);
  expect(rows.find(({ id }) => id === 'other-email')).toMatchObject({
    status: 'connected',
    description: 'ada@example.org',
  });
});

it('chooses the colour of a tile from the id of the service', () => {
  // The sums are 97, then 97 * 31 + 98 = 3105, then 3105 * 31 + 99 = 96354. The last one modulo 10
  // selects entry 4 of the palette.
  expect(tileColour('abc')).toBe('#9333EA');
  expect(tileColour('a name long enough to need more than 32 bits')).toMatch(/^#/);
});
