import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { workspaceOf } from '../../context';
import { TestEngine } from '../../testEngine';
import { canUseBrowser, readEgressPolicy, readIdleTimeout } from './browserSettings';

let tolva: TestEngine;
let botId: string;

beforeAll(async () => {
  tolva = await TestEngine.start();
  ({ id: botId } = await tolva.mainBot());
});
afterEach(() => vi.unstubAllEnvs());
afterAll(() => tolva.remove());

const configure = (fields: object) => tolva.call('PATCH', '/api/config', fields);
const getErrorCode = async () =>
  (await tolva.call('GET', `/api/bots/${botId}/browser/live`)).body.code;

test('returns the reason why a bot has no browser', async () => {
  expect(await getErrorCode()).toBe('no_page');
  await configure({ features: { browser: false } });
  expect(await getErrorCode()).toBe('browser_off');
  await configure({ features: { browser: true } });
  await tolva.call('PATCH', `/api/bots/${botId}`, { computer: 'off' });
  expect(await getErrorCode()).toBe('browser_forbidden');
  await tolva.call('PATCH', `/api/bots/${botId}`, { computer: null });

  vi.stubEnv('TOLVA_CHROMIUM', '/nowhere');
  expect(await getErrorCode()).toBe('no_browser');
  const { body } = await tolva.call('GET', '/api/config');
  expect(body.browserEngine).toMatchObject({
    noChrome: true,
    problem: expect.stringContaining('Install Google Chrome'),
  });
  const computers = await tolva.call('GET', '/api/computers');
  expect(computers.body.browser).toMatchObject({ state: 'no-chrome' });
});

test('a thread can be allowed to use the browser although its bot is not', async () => {
  const { threadId } = await tolva.mainBot();
  const w = workspaceOf(tolva.engine, 'local');
  await tolva.call('PATCH', `/api/bots/${botId}`, { computer: 'off' });
  expect(canUseBrowser(w, botId, threadId)).toBe(false);
  await tolva.call('PATCH', `/api/bots/${botId}/tasks/${threadId}`, { surface: 'browser' });
  expect(canUseBrowser(w, botId, threadId)).toBe(true);
  expect(canUseBrowser(w, botId, 'another')).toBe(false);
  expect(await getErrorCode()).toBe('no_page');
  await tolva.call('PATCH', `/api/bots/${botId}/tasks/${threadId}`, { surface: null });
  await tolva.call('PATCH', `/api/bots/${botId}`, { computer: null });
});

test('saves each browser setting separately, and never returns the proxy address', async () => {
  const w = workspaceOf(tolva.engine, 'local');
  expect(readIdleTimeout(w)).toBe(600_000);
  await configure({ browserEngine: { egress: { proxy: 'socks5://10.0.0.7:1080' } } });
  await configure({ browserEngine: { egress: { localNetwork: true } } });
  const { body } = await configure({ browserEngine: { idleTimeoutMinutes: null } });
  expect(JSON.stringify(body)).not.toContain('10.0.0.7');
  expect(body.browserEngine).toMatchObject({
    kind: 'engine',
    idleTimeoutMinutes: null,
    egress: { localNetwork: true, proxySaved: true, proxyEditable: true },
  });
  expect(readIdleTimeout(w)).toBe(Number.POSITIVE_INFINITY);
  expect(readEgressPolicy(w, botId)).toMatchObject({
    mayReachNetwork: true,
    proxy: { host: '10.0.0.7', port: 1080 },
  });
  for (const proxy of ['http://10.0.0.7:1', 'socks5://ann:pass@host:1', 'socks5://host:70000']) {
    expect((await configure({ browserEngine: { egress: { proxy } } })).status).toBe(400);
  }
  await configure({ browserEngine: { egress: { proxy: '' } } });
  expect(readEgressPolicy(w, botId).proxy).toBeNull();
});
