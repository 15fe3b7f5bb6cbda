/*
 * Checks how failed, odd or missing engine responses reach the caller as an error text, sample
 * bots or an unfinished sync. Each test replaces the global fetch and then calls the real client,
 * so cleaning the path and choosing the error run as well.
 */
import { describe, expect, it, vi } from 'vitest';
import { discoverKovaBots, previewKovaImport, syncKovaIncremental } from './kovaClient';
import { MigrationError } from './kovaFetch';

const stubResponse = (status: number, body: unknown) =>
  vi.stubGlobal(
    'fetch',
    vi.fn(async () => new Response(JSON.stringify(body), { status })),
  );

describe('failed requests to the engine', () => {
  // The path has outer spaces and a line break inside. Both must be gone from the request, which
  // leaves "/home/kova".
  const wanted = { sourceDir: ' /home\n/kova ', selection: { mode: 'all' as const } };
  const preview = () =>
    previewKovaImport({ ...wanted, includeTeamMemory: true, includeDailyLogs: false });
  const sync = () => syncKovaIncremental({ botId: 'x', sourceBotId: 'a' });

  // The same status can lead to different texts, because a known code takes precedence over it.
  // The code "constructor" must count as unknown although every object inherits a property of that
  // name. The last case succeeds but contains no migration document.
  it.each([
    [404, { code: 'SOURCE_NOT_FOUND' }, /Couldn't find the Kova folder/],
    [404, {}, /works in Tolva on the computer/],
    [403, { code: 'not_your_computer' }, /works in Tolva on the computer/],
    [403, {}, /Sign in to Tolva again/],
    [403, { code: 'not_allowed' }, /on a device with full rights/],
    [500, { code: 'constructor' }, /couldn't finish/],
    [200, { ok: true }, /couldn't finish/],
  ])('explain the response %i %j', async (status, body, text) => {
    stubResponse(status, body);
    await expect(preview()).rejects.toThrow(text);
    const [, request] = vi.mocked(fetch).mock.calls[0] ?? [];
    expect(JSON.parse(String(request?.body)).source_dir).toBe('/home/kova');
  });

  it('lead to example bots only when the engine has no such endpoint', async () => {
    stubResponse(404, {});
    expect(await discoverKovaBots()).toMatchObject({ via: 'demo', bots: { length: 4 } });
    stubResponse(404, { code: 'SOURCE_NOT_FOUND', looked_in: ['/kova'] });
    await expect(discoverKovaBots()).rejects.toMatchObject({ lookedIn: ['/kova'] });
  });

  it('report an unfinished sync when the connection is lost', async () => {
    vi.stubGlobal('fetch', vi.fn().mockRejectedValue(new TypeError('no network')));
    await expect(sync()).rejects.toThrow(/couldn't finish/);
    await expect(sync()).rejects.toBeInstanceOf(MigrationError);
  });
});
