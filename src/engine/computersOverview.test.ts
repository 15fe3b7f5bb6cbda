// @vitest-environment jsdom
import { afterEach, describe, expect, it, vi } from 'vitest';
import {
  browserLabelForHost,
  computerGroupStatus,
  fetchComputersOverview,
  localVmStatus,
  mergeHostInfo,
  parseHostInfo,
  setHostInfo,
} from './computersOverview';

/**
 * Stubs an engine that responds only to the paths in `known`. All other paths fail with the
 * status `otherwise`. Returns a list of the requested paths.
 */
function stubEngine(known: Record<string, unknown>, otherwise = 404) {
  const requestedPaths: string[] = [];
  vi.stubGlobal('fetch', async (path: string) => {
    requestedPaths.push(path);
    const body = known[path];
    // An Error as the value makes the stub reject, as `fetch` does when the network fails, instead
    // of returning a response with an error status.
    if (body instanceof Error) throw body;
    return body === undefined
      ? new Response('{}', { status: otherwise })
      : new Response(JSON.stringify(body));
  });
  return requestedPaths;
}

// The host information is module state, and stubbed environment values outlast a test, so both
// could change the results of the next one. An empty configuration resets the stored value to
// undefined.
afterEach(() => {
  setHostInfo({});
  vi.unstubAllEnvs();
});

describe('the computers overview', () => {
  it('reads everything from one response when the engine provides it', async () => {
    // `host` and `browser` disagree about the cloud, and the expected result shows that `host`
    // wins. The second box is empty but still counts, and the spaces around "running" must not
    // prevent the state 'ready'.
    const paths = stubEngine({
      '/api/computers': {
        host: { isCloudHost: false },
        browser: { label: ' My  browser ', state: 'ready', isCloudHost: true },
        thisComputer: { connected: false, actionTitle: 'Connect' },
        boxes: { instances: [{ state: ' running ' }, {}] },
      },
    });
    expect(await fetchComputersOverview()).toMatchObject({
      source: 'aggregate',
      host: { isCloudHost: false, local: { connected: false, actionTitle: 'Connect' } },
      boxes: { state: 'ready', count: 2 },
      vps: { state: 'unknown', count: 0 },
      errors: [],
    });
    // A single request shows that a usable combined response prevents the separate ones.
    expect(paths).toEqual(['/api/computers']);
  });

  it('reports "unauthorized" when the engine denies access', async () => {
    const paths = stubEngine({}, 403);
    const overview = await fetchComputersOverview();
    expect(overview).toMatchObject({ source: 'none', errors: ['unauthorized'] });
    // After a refusal, no separate requests may follow.
    expect(paths).toHaveLength(1);
  });

  it('falls back to one request per block, and lists the failed blocks', async () => {
    // An empty object is a successful response without content, so the separate requests start.
    // One block succeeds, one gets a 404 and one throws; both kinds of failure must end up in
    // `errors`.
    stubEngine({
      '/api/computers': {},
      '/api/local-computer': { container: 'stopped' },
      '/api/computers/vps': new TypeError('fetch failed'),
    });
    expect(await fetchComputersOverview()).toMatchObject({
      source: 'routes',
      localVm: { state: 'stopped' },
      errors: ['boxes', 'vps'],
    });
    // Now the separate requests all fail, and three errors change the source from 'routes' to
    // 'none'.
    stubEngine({});
    expect(await fetchComputersOverview()).toMatchObject({
      source: 'none',
      errors: ['localVm', 'boxes', 'vps'],
    });
  });

  it('skips the local computer on the cloud host', async () => {
    // The environment variable and the page's address below name the same host, so that the page
    // counts as running on the cloud host.
    vi.stubEnv('VITE_TOLVA_CLOUD_HOST', 'cloud.example');
    vi.spyOn(window, 'location', 'get').mockReturnValue(
      new URL('https://cloud.example/') as unknown as Location,
    );
    const paths = stubEngine({});
    // Both requests fail, yet the source is 'routes': the skipped local computer is not an error,
    // so there are two errors and not three.
    expect(await fetchComputersOverview()).toMatchObject({
      source: 'routes',
      errors: ['boxes', 'vps'],
    });
    expect(paths).not.toContain('/api/local-computer');
  });
});

// The first row has an instance but a count of 0, because an unconfigured group ignores its list.
// The second keeps its count although the group is unavailable.
it.each([
  [{ configured: false, instances: [{}] }, 'not-configured', 0],
  [{ available: false, problem: 'No key', instances: [{}] }, 'problem', 1],
  [{ instances: [{ state: 'stopped' }] }, 'available', 1],
  [[], 'unknown', 0],
])('summarizes the computers %j', (block, state, count) => {
  expect(computerGroupStatus(block)).toMatchObject({ state, count });
});

// The first two rows show that a problem or a stopped daemon outranks a running container. The
// last shows that a runtime alone says nothing about the state.
it.each([
  [{ container: 'running', problem: 'Disk full' }, 'problem'],
  [{ container: 'running', daemonUp: false }, 'problem'],
  [{ ready: true }, 'running'],
  [{ available: true }, 'ready'],
  [{ runtime: 'Docker' }, 'unknown'],
])('summarizes the local desktop %j', (block, state) => {
  expect(localVmStatus(block).state).toBe(state);
});

describe('host information', () => {
  it('is merged into the configuration, and inferred only if the engine reports none', () => {
    const config = { host579d: { local: { actionTitle: 'Connect' } }, other: 1 };
    // `local` is merged field by field: the title comes from the configuration, `connected` from
    // the engine. Neither reports `isCloudHost`, so the guess is used and marked as inferred.
    expect(mergeHostInfo(config, { local: { connected: false } }, true)).toEqual({
      other: 1,
      host579d: {
        isCloudHost: true,
        inferred580: true,
        local: { actionTitle: 'Connect', connected: false },
      },
    });
    // A reported false is an answer, so it beats the guess of true and no mark is added.
    expect(mergeHostInfo({}, { isCloudHost: false }, true)).toEqual({
      host579d: { isCloudHost: false },
    });
    const bare = {};
    // `toBe` compares identity: without anything to add, the same object must come back, not a
    // copy.
    expect(mergeHostInfo(bare, parseHostInfo(null), null)).toBe(bare);
  });

  it('determines the label of the browser', () => {
    expect(browserLabelForHost()).toMatchObject({ cloud: null, label: 'Browser' });
    setHostInfo({ host579d: { isCloudHost: true } });
    expect(browserLabelForHost()).toMatchObject({ cloud: true, label: 'Cloud browser' });
    // The user agent of an iPhone contains "Mac OS X", but it must not get the label for a Mac.
    vi.spyOn(window.navigator, 'userAgent', 'get').mockReturnValue('iPhone, like Mac OS X');
    expect(browserLabelForHost({ isCloudHost: false }).label).toBe('Built-in browser');
    vi.spyOn(window.navigator, 'userAgent', 'get').mockReturnValue('Windows NT');
    // The label for Windows differs from the general one only in its capital "B", so the
    // comparison must be exact.
    expect(browserLabelForHost({ isCloudHost: false }).label).toBe('Built-in Browser');
  });
});
