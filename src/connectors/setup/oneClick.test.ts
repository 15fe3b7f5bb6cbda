// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import type { ConnectorSpec } from '../../engine/connectors/types';
import { fakeServers } from '../testing/fakeServers';
import { connectGoogleApp, connectOneClick, isOneClickOAuth, openProviderUrl } from './oneClick';
import { isPendingOAuth } from './pendingOAuth';

/**
 * The smallest spec that one click can connect. The cases below override single fields of it.
 */
const notion: ConnectorSpec = {
  id: 'notion',
  name: 'Notion',
  group: 'core',
  category: '',
  icon: 'FileText',
  authMode: 'oauth_dcr',
  enabled: false,
  url: 'https://mcp.example.com/mcp',
  notice: '',
};
const signInPage = 'https://example.com/allow';

// Both storages outlive a single test, so a sign-in marked as pending in one test could otherwise
// affect the next.
beforeEach(() => {
  window.localStorage.clear();
  window.sessionStorage.clear();
});

// An empty region list counts as no choice to make, while a single region already rules out one
// click. The address must exist and use HTTPS.
it.each<[boolean, Partial<ConnectorSpec>]>([
  [true, {}],
  [true, { regions: [] }],
  [false, { regions: [{ id: 'us', label: 'US' }] }],
  [false, { url: 'http://mcp.example.com/mcp' }],
  [false, { url: undefined }],
  [false, { authMode: 'api_key_vault', key: {} }],
])('decides whether one click can connect a service: %s for %j', (isEnough, change) => {
  expect(isOneClickOAuth({ ...notion, ...change })).toBe(isEnough);
});

it('registers a service turned off and opens its sign-in page', async () => {
  const workspace = fakeServers({ signInPage });
  const result = await connectOneClick(notion, workspace);
  expect(result).toEqual({ kind: 'redirect', url: signInPage });
  // The order matters: the server has to be registered before its sign-in can start.
  expect(workspace.sent).toEqual(['create notion', 'sign in notion']);
  expect(workspace.bodies).toEqual([
    { name: 'notion', type: 'http', url: notion.url, enabled: false },
  ]);
  // The pending mark is what remains after the page has left for the provider.
  expect(isPendingOAuth('notion')).toBe(true);
});

it('keeps a known service on, and turns on a new one that needs no sign-in', async () => {
  const workspace = fakeServers({ servers: [{ id: 'notion', enabled: true }], signInPage });
  // The store must know the server before connecting. The request then has no name and keeps the
  // server enabled.
  await workspace.settingsStore.loadMcpServers();
  await connectOneClick(notion, workspace);
  expect(workspace.bodies).toMatchObject([{ enabled: true }]);
  expect(workspace.bodies[0]).not.toHaveProperty('name');

  // Without a sign-in page, the flow goes on to enable the pending server. The last check reads
  // the fake engine's record, not only the returned result.
  const open = fakeServers();
  expect(await connectOneClick(notion, open)).toEqual({ kind: 'enabled' });
  expect(open.servers.get('notion')?.enabled).toBe(true);
});

// The tile id "google-drive" matches the server's name "Google-Drive" regardless of case, and the
// request then uses the server's own id, "gdrive". Nothing is created on the way. With no matching
// server, the result is "fallback".
it('signs in to a Google app through its server, whatever the id of that server', async () => {
  expect(await connectGoogleApp('google-drive', fakeServers())).toEqual({ kind: 'fallback' });
  const servers = [{ id: 'gdrive', name: 'Google-Drive' }];
  const workspace = fakeServers({ servers, signInPage });
  const result = await connectGoogleApp('google-drive', workspace);
  expect(result).toEqual({ kind: 'redirect', url: signInPage });
  expect(workspace.sent).toEqual(['sign in gdrive']);
});

// The window functions are replaced by mocks, so the test can see which way was chosen without
// leaving the page.
it('opens only web addresses, and in a new window if the page cannot return', () => {
  const open = vi.fn();
  const assign = vi.fn();
  // The last address has no scheme of its own, so it is refused like the script and file
  // addresses. Each one is tried both ways, and neither mock may be called.
  for (const url of ['javascript:alert(1)', 'file:///etc/passwd', '//example.com']) {
    openProviderUrl(url, { canReturn: true, open, assign });
    openProviderUrl(url, { canReturn: false, open, assign });
  }
  expect([open, assign].flatMap((way) => way.mock.calls)).toEqual([]);
  // The scheme is matched in any case, and the address is passed on unchanged.
  openProviderUrl('HTTPS://example.com', { canReturn: true, open, assign });
  openProviderUrl(signInPage, { canReturn: false, open, assign });
  expect(assign.mock.calls).toEqual([['HTTPS://example.com']]);
  // The "noopener" feature leaves the new window without a reference to this page.
  expect(open.mock.calls).toEqual([[signInPage, '_blank', 'noopener,noreferrer']]);
});
