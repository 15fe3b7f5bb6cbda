// @vitest-environment jsdom
import { beforeEach, describe, expect, it, vi } from 'vitest';

const entry = {
  card_id: 'hub',
  health_id: 'hub-health',
  name: 'Hub',
  subtitle_ru: 'Всё сразу',
  subtitle_en: 'Everything',
  notice_ru: 'Читает.',
  notice_en: 'Reads.',
  mcp_url: 'https://Hub.Example',
};
/**
 * Stands in for fetch. A string body is sent as it is, which lets a test send broken JSON, while
 * other values are serialized first. The Response is built inside the mock because a response body
 * can be read only once.
 */
const createResponse = (body: unknown, init: { type?: string; status?: number } = {}) => {
  const text = typeof body === 'string' ? body : JSON.stringify(body);
  const headers = { 'content-type': init.type ?? 'application/json; charset=utf-8' };
  return vi.fn(async () => new Response(text, { status: init.status ?? 200, headers }));
};

/**
 * These are assigned in beforeEach rather than imported statically, because a static import would
 * keep one module instance, with its state, for the whole file.
 */
let aggregators: typeof import('./aggregators');
let health: typeof import('./health');
let names: typeof import('../../i18n/serviceNames');

/** Imports the modules again for each test, because they load their files only once. */
beforeEach(async () => {
  // The reset has to come before the imports. loadAggregatorCatalog keeps its promise in a module
  // variable, so without new modules the second test to load a catalogue would get the result of
  // the first. Modules imported after the same reset share one instance of their common
  // dependencies.
  vi.resetModules();
  aggregators = await import('./aggregators');
  health = await import('./health');
  names = await import('../../i18n/serviceNames');
});

/**
 * Wraps the entries in the shape of the published file and only parses them. The current entries
 * stay as they are until setAggregatorEntries is called.
 */
const read = (...list: unknown[]) => aggregators.parseAggregatorCatalog({ aggregators: list });

describe('the published catalogue', () => {
  it('fills missing values of an entry with defaults', () => {
    // Both overrides are invalid on purpose. Skull is not a known icon and becomes Boxes, and the
    // space in "a b" fails the ID pattern, so orderAfter becomes zapier. Categories and acceptance
    // step are absent and take their defaults.
    expect(read({ ...entry, icon: 'Skull', order_after: 'a b' })).toEqual([
      {
        healthId: 'hub-health',
        domain: 'hub.example',
        orderAfter: 'zapier',
        spec: {
          id: 'hub',
          name: 'Hub',
          subtitle: 'Всё сразу',
          group: 'aggregators',
          release: 'wave3a',
          category: 'Автоматизация и агрегаторы',
          icon: 'Boxes',
          authMode: 'oauth_dcr',
          enabled: false,
          permissionsOnProviderScreen: true,
          url: 'https://hub.example/',
          notice: 'Читает.',
          en: { subtitle: 'Everything', category: 'Automation & aggregators', notice: 'Reads.' },
          acceptanceStep: expect.stringContaining('OAuth 2.1'),
        },
      },
    ]);
  });

  it.each([
    ['that is disabled', { enabled: false }],
    ['without a name', { name: ' \n ' }],
    ['without an English notice', { notice_en: 7 }],
    ['with an invalid card ID', { card_id: '1hub' }],
    ['with a health ID of one letter', { health_id: 'h' }],
    ['with an HTTP address', { mcp_url: 'http://hub.example/' }],
    ['with a query in its address', { mcp_url: 'https://hub.example/?key=1' }],
    ['with a fragment in its address', { mcp_url: 'https://hub.example/#a' }],
    ['with a user name and password in its address', { mcp_url: 'https://me:pw@hub.example/' }],
    ['with a local address', { mcp_url: 'https://localhost/mcp' }],
    ['with an IP address', { mcp_url: 'https://10.0.0.1/mcp' }],
    ['with an address of another domain', { domain: 'other.example' }],
  ])('leaves out an entry %s', (_, change) => {
    // A rejected entry must not reserve its ID. The ID is marked as taken only after parseEntry
    // succeeds, so the valid entry that follows is still accepted.
    expect(read({ ...entry, ...change }, entry)).toHaveLength(1);
    // The length of 1 above would also result if the changed entry were accepted and the valid one
    // dropped as its duplicate. Reading the changed entry alone rules that out.
    expect(read({ ...entry, ...change })).toHaveLength(0);
  });

  it('shortens long ids, and keeps the first valid entry of each id', () => {
    // The ID pattern allows one letter plus up to 63 more characters, so 70 letters pass only
    // because they are cut to 64 before the check.
    const long = 'h'.repeat(70);
    // The null is skipped because it is not a record. The value "no" does not disable an entry,
    // since only the boolean false does. The last entry repeats the ID hub, so its name B must not
    // appear in the result.
    const found = read(null, { ...entry, card_id: long, enabled: 'no' }, entry, {
      ...entry,
      name: 'B',
    });
    expect(found.map(({ spec }) => [spec.id, spec.name])).toEqual([
      ['h'.repeat(64), 'Hub'],
      ['hub', 'Hub'],
    ]);
  });
});

describe('loading the catalogue', () => {
  it('requests the catalogue once, and shows the names of its entries untranslated', async () => {
    const send = createResponse({
      aggregators: [{ ...entry, card_id: 'composio-hub', name: 'Composio Hub' }],
    });
    const seen = vi.fn();
    // The failing listener is registered first, because a Set runs its members in insertion order.
    // The second one is reached only if notifyListeners catches the error.
    aggregators.onAggregatorChange(() => {
      throw new Error('a broken listener');
    });
    aggregators.onAggregatorChange(seen);
    // notifyListeners logs the caught error, and the mock keeps that expected error out of the
    // test output.
    vi.spyOn(console, 'error').mockImplementation(() => {});
    expect(await aggregators.loadAggregatorCatalog(send)).toHaveLength(1);
    // The second call gets the stored promise, so it neither requests the file nor notifies the
    // listeners again. Both counts below depend on this.
    await aggregators.loadAggregatorCatalog(send);
    expect(send).toHaveBeenCalledExactlyOnceWith(
      '/connector-hub/aggregator-catalog.json',
      expect.objectContaining({ cache: 'no-store', credentials: 'omit' }),
    );
    expect(seen).toHaveBeenCalledOnce();
    expect(names.connectorDisplayName('composio-hub')).toBe('composio-hub');
    aggregators.setAggregatorEntries([]);
    expect(names.isVendorConnectorName('composio-hub')).toBe(true);
  });

  const list = { aggregators: [entry] };
  // JSON allows trailing spaces, so the padding changes the size and not the content. The limit is
  // 64 * 1024 = 65536, and the two cases lie on either side of it. The Cyrillic letters take more
  // bytes than characters, so the accepted case also shows that characters are counted.
  const padded = (length: number) => JSON.stringify(list).padEnd(length);
  it.each([
    ['JSON at the size limit', createResponse(padded(65536)), 1],
    ['JSON above the size limit', createResponse(padded(65537)), 0],
    ['another content type', createResponse(list, { type: 'text/plain' }), 0],
    ['an HTTP error', createResponse(list, { status: 404 }), 0],
    ['invalid JSON', createResponse('{'), 0],
    ['no connection', vi.fn(async () => Promise.reject(new TypeError('gone'))), 0],
  ])('accepts only valid JSON of limited size: %s', async (_, send, found) => {
    // A failed load resolves to the current entries instead of rejecting. In a new module these
    // are empty, hence the 0.
    expect(await aggregators.loadAggregatorCatalog(send)).toHaveLength(found);
  });

  it('gives up when there is no response after 3.5 seconds', async () => {
    vi.useFakeTimers();
    // Settles only when the request is aborted, as a real fetch without an answer would. If no
    // abort signal were passed, the load would stay pending.
    const hanging = vi.fn(
      (_: unknown, init?: RequestInit) =>
        new Promise<Response>((_resolve, reject) => {
          init?.signal?.addEventListener('abort', () => reject(init.signal?.reason));
        }),
    );
    // The promise is not awaited yet, because it can settle only after the fake clock has moved by
    // the 3500 ms of AGGREGATOR_LIMITS.
    const loading = aggregators.loadAggregatorCatalog(hanging as typeof fetch);
    await vi.advanceTimersByTimeAsync(3500);
    expect(await loading).toEqual([]);
    vi.useRealTimers();
  });
});

describe('the health of aggregators', () => {
  it('applies to ids that are added to the catalogue later', async () => {
    // Reports are keyed by health ID, not by card ID. The key hub is a decoy that must have no
    // effect, and the spaces and the capital in " Degraded " must not matter.
    const report = {
      hub: { status: 'degraded' },
      'hub-health': { status: ' Degraded ' },
      make: { status: 'down' },
    };
    await health.loadAggregatorHealth(createResponse({ aggregators: report }));
    expect(health.isProviderDegraded('hub')).toBe(false);
    // The listener is added after the report has loaded, so the single call it expects can come
    // only from the change of the catalogue.
    const changed = vi.fn();
    health.onHealthChange(changed);
    aggregators.setAggregatorEntries(read(entry));
    expect(changed).toHaveBeenCalledOnce();
    expect(['hub', 'make', 'notion'].map((id) => health.isProviderDegraded(id))).toEqual([
      true,
      false,
      false,
    ]);
  });

  it('applies to a built-in service if a published entry maps to it', async () => {
    // The live catalogue skips a published entry whose ID is built in, but
    // remoteAggregatorHealthIds still maps zapier to hub-health. Here the mapping exists before
    // the report arrives, the reverse of the order in the test above.
    aggregators.setAggregatorEntries(read({ ...entry, card_id: 'zapier' }));
    await health.loadAggregatorHealth(
      createResponse({ aggregators: { 'hub-health': { status: 'degraded' } } }),
    );
    expect(health.isProviderDegraded('zapier')).toBe(true);
  });

  it('uses the report of the engine first', () => {
    // The modules are new and no report has been loaded, so the answer rests on the healthStatus
    // that is passed in. Spaces and case are ignored here too.
    expect(health.isProviderDegraded('notion', { healthStatus: ' DEGRADED' })).toBe(true);
    expect(health.isProviderDegraded('notion', { healthStatus: 'ok' })).toBe(false);
  });
});
