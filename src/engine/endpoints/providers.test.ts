/*
 * Checks what the endpoint functions send to the engine and how they read its answers, without a
 * real engine. A test first replaces fetch with a stub, then calls the function, then inspects the
 * list the stub returned, which holds the captured requests in order. Several answers passed to
 * `stubFetch` are used up one per request, while a single answer can serve more than one. The
 * tests cover request lines, bodies and headers, then time limits, and finally the handling of
 * incomplete, failed or oddly shaped responses.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { EngineClient } from '../client/EngineClient';
import { stubFetch, stubHangingFetch } from '../client/testing/stubFetch';
import { previewBackup, restoreBackup, uploadBackup } from './backup';
import {
  createBot,
  deleteArchivedBotPermanently,
  setBotAccessAll,
  setBotApproval,
  setBotSurface,
  setBotVoice,
  setFallback,
  setModel,
  setThreadApproval,
  setThreadSurface,
} from './bots';
import { patchLiveSettings, saveCredential } from './config';
import { getMintDesktopCapabilities675, testMcpServer } from './connections';
import {
  endLiveCall,
  getLiveCall,
  liveRelay656,
  startLiveSession,
  startRelaySession656,
} from './live';
import { addEmailAccount, testEmail } from './mail';
import { getVoices, testMedia656 } from './media';
import {
  addProviderAccount,
  cancelProviderAuth,
  completeProviderAuth,
  getProviderAuth,
  signOutProvider,
  startProviderTerminalAuth,
} from './providerSignIn';
import {
  checkInstance,
  getCliCandidates,
  getInstances,
  getProviderInstall,
  installProvider,
  patchInstance,
  refreshProviderModels,
  testCli,
} from './providers';
import { getGrokConnector, getSetupDetection, importGrokPart } from './setupImport';
import { getModelGroups, getPlanUsage, getTolvaLimits, getUsage, patchTolvaLimits } from './usage';

/**
 * Shared by the tests and created before any stub exists, so a stub has to take effect when a
 * request is made, not when the client is constructed.
 */
const api = new EngineClient();
const model = { instanceId: 'claude', model: 'opus' };

// Runs after a failed test too. Otherwise the fake clock of the time limit test would stay in
// place for the tests after it.
afterEach(() => void vi.useRealTimers());

describe('requests to the engine', () => {
  // A row holds the call, the expected method and path, and the expected body if there is one. The
  // calls are wrapped in functions because they may run only after the stub is in place. Several
  // rows pin down a conversion: seven fallback models are cut to five, `useDefaults: false` is
  // still sent as true, and the surface 'chat' becomes `computer: 'off'`. The approval rows show
  // that the local acknowledgement goes out with 'auto', or when a thread returns to null, but is
  // dropped for 'ask' and 'full'.
  it.each<[() => Promise<unknown>, string, unknown?]>([
    [() => getInstances(api), 'GET /api/instances'],
    [() => getInstances(api, true), 'GET /api/instances?fresh=1'],
    [() => checkInstance(api, 'a/b'), 'POST /api/instances/a%2Fb/check', {}],
    [() => refreshProviderModels(api, 'a'), 'POST /api/instances/a/refresh-models', {}],
    [() => getCliCandidates(api, 'my cli'), 'GET /api/cli-candidates?name=my%20cli'],
    [() => testCli(api, '/b/c', 'codex'), 'POST /api/cli-test', { cli: '/b/c', driver: 'codex' }],
    [() => patchInstance(api, 'a', { models: [] }), 'PATCH /api/instances/a', { models: [] }],
    [() => startProviderTerminalAuth(api, 'a'), 'POST /api/instances/a/auth/terminal', {}],
    [() => getProviderAuth(api, 'a', 'f&1'), 'GET /api/instances/a/auth/status?flowId=f%261'],
    [
      () => completeProviderAuth(api, 'a', 'f', '4711'),
      'POST /api/instances/a/auth/complete',
      { flowId: 'f', code: '4711' },
    ],
    [
      () => completeProviderAuth(api, 'a', 'f', 'http://localhost/?code=1', true),
      'POST /api/instances/a/auth/complete',
      { flowId: 'f', callbackUrl: 'http://localhost/?code=1' },
    ],
    [() => cancelProviderAuth(api, 'a', 'f'), 'POST /api/instances/a/auth/cancel', { flowId: 'f' }],
    [() => signOutProvider(api, 'a'), 'POST /api/instances/a/auth/sign-out', {}],
    [() => patchLiveSettings(api, { voice: 'v' }), 'PATCH /api/live/settings', { voice: 'v' }],
    [() => testMedia656(api, 'videos', { a: 1 }), 'POST /api/videos/test', { a: 1 }],
    [() => endLiveCall(api, 'c'), 'POST /api/live/call/end', { callId: 'c' }],
    [
      () => createBot(api, { name: 'N', useDefaults: false }),
      'POST /api/bots',
      { name: 'N', useDefaults: true },
    ],
    [
      () => createBot(api, { modelSelection: model }),
      'POST /api/bots',
      { modelSelection: model, useDefaults: true, requireAvailableModel: true },
    ],
    [() => setBotSurface(api, 'b', 'chat', false), 'PATCH /api/bots/b', { computer: 'off' }],
    [
      () => setBotSurface(api, 'b', 'auto', false),
      'PATCH /api/bots/b',
      { computer: null, browser: true },
    ],
    [() => setBotSurface(api, 'b', 'local', true), 'PATCH /api/bots/b', { computer: 'local' }],
    [() => setBotSurface(api, 'b', 'vm', undefined), 'PATCH /api/bots/b', { computer: 'vm' }],
    [() => setThreadSurface(api, 'b', 't', null), 'PATCH /api/bots/b/tasks/t', { surface: null }],
    [
      () => setBotApproval(api, 'b', 'auto'),
      'PATCH /api/bots/b',
      { approvalMode: 'auto', applyToAllThreads: true },
    ],
    [
      () => setBotApproval(api, 'b', 'auto', false, true),
      'PATCH /api/bots/b',
      { approvalMode: 'auto', acknowledgeLocalAuto: true, applyToAllThreads: false },
    ],
    [
      () => setBotApproval(api, 'b', 'ask', true, true),
      'PATCH /api/bots/b',
      { approvalMode: 'ask', applyToAllThreads: true },
    ],
    [
      () => setThreadApproval(api, 'b', 't', null, true),
      'PATCH /api/bots/b/tasks/t',
      { refreshPermissions: true, acknowledgeLocalAuto: true },
    ],
    [
      () => setThreadApproval(api, 'b', 't', 'full', true),
      'PATCH /api/bots/b/tasks/t',
      { approvalMode: 'full' },
    ],
    [
      () => setModel(api, 'b', 't', model, true),
      'PATCH /api/bots/b',
      { threadId: 't', modelSelection: model, requireAvailableModel: true },
    ],
    [
      () => setModel(api, 'b', 't', model, false),
      'PATCH /api/bots/b/tasks/t',
      { modelSelection: model, requireAvailableModel: true },
    ],
    [
      () => setFallback(api, 'b', Array(7).fill(model)),
      'PATCH /api/bots/b',
      { fallback: Array(5).fill(model) },
    ],
    [() => setBotVoice(api, 'b', null), 'PATCH /api/bots/b', { liveVoice: null }],
    [
      () => importGrokPart(api, 'assets', 'b', 'Grok'),
      'POST /api/setup-import/grok/assets',
      { botId: 'b', grokName: 'Grok' },
    ],
    [
      () => getUsage(api, '2026-01-01', '2026-01-31', 'model'),
      'GET /api/usage?from=2026-01-01&to=2026-01-31&groupBy=model',
    ],
    [() => getPlanUsage(api, true), 'GET /api/plan-usage?refresh=1'],
  ])('sends the expected request: %s', async (call, line, body) => {
    // The answer is an empty object, so a row also fails if its function rejects when the response
    // fields are absent.
    const sent = stubFetch({});
    await call();
    // Comparing the whole list proves that exactly one request went out. A request without a
    // method counts as GET, which is the default of fetch.
    expect(sent.map(({ init, path }) => `${init.method ?? 'GET'} ${path}`)).toEqual([line]);
    // Rows without a third entry expect undefined, so a GET must not carry a body.
    expect(sent[0]?.body).toEqual(body);
  });

  it('sends confirmation headers for guarded actions, but no empty ones', async () => {
    const sent = stubFetch({});
    await deleteArchivedBotPermanently(api, 'b', ' Old  bot ');
    await setBotAccessAll(api, 'b', true);
    await setBotAccessAll(api, 'b', true, { token: 't', digest: 'd' });
    // The calls above were awaited one by one, so the order of the captured requests is the order
    // of the calls.
    const [deletion, plain, confirmed] = sent;
    expect(deletion?.path).toBe('/api/tolva-bots/b/delete-permanently');
    // The name must arrive exactly as typed, with its outer and double spaces. Trimming it on the
    // way would fail here.
    expect(deletion?.body).toEqual({ acknowledgedIrreversible: true, confirmName: ' Old  bot ' });
    expect(deletion?.headers.get('X-Tolva-Delete-Confirm')).toBe('2-step');
    // `has` tells an absent header from an empty one, which `get` with a loose comparison might
    // not. Header names are case-insensitive.
    expect(plain?.headers.has('x-tolva-step-up-token')).toBe(false);
    expect(confirmed?.headers.get('x-tolva-step-up-digest')).toBe('d');
    expect(confirmed?.body).toEqual({ enabled: true, applyToAllThreads: true });
  });

  it('uses a specific time limit for each slow call', async () => {
    // The fake clock must be in place before the first call, because a timer started on the real
    // clock would not react to the advances below.
    vi.useFakeTimers();
    // With a fetch that does not answer, only the time limit can end a call.
    stubHangingFetch();
    // Pairs a call with its limit in ms. Some limits depend on the arguments: plan usage gets
    // 120,000 with a refresh but 20,000 without, and the 90,000 for completing a sign-in is handed
    // in by the caller.
    const limits: [() => Promise<unknown>, number][] = [
      [() => getInstances(api, true), 120_000],
      [() => installProvider(api, 'a'), 120_000],
      [() => completeProviderAuth(api, 'a', 'f', 'c', false, 90_000), 90_000],
      [() => testMedia656(api, 'images', {}), 90_000],
      [() => liveRelay656(api, {}), 25_000],
      [() => startLiveSession(api, 'b', null, 'sdp'), 45_000],
      [() => startRelaySession656(api, 'b'), 45_000],
      [() => getPlanUsage(api, true), 120_000],
      [() => getPlanUsage(api), 20_000],
      [() => getMintDesktopCapabilities675(api), 2000],
      [() => addEmailAccount(api, {}), 120_000],
      [() => testEmail(api, 'a@b.c'), 120_000],
      [() => uploadBackup(api, new Blob(['x'])), 120_000],
      [() => previewBackup(api, 'u', 'p'), 600_000],
      [() => restoreBackup(api, 'u'), 600_000],
      [() => testMcpServer(api, 's'), 60_000],
    ];
    // The calls run one after another, so each limit is measured from the start of its own call.
    for (const [call, limit] of limits) {
      const ended = vi.fn();
      // Not awaited, since the clock advances only further down and the test would hang here. The
      // handler also keeps the rejection from being reported as unhandled.
      call().catch(ended);
      // Stops 1 ms short of the limit: for 2000 the clock stands at 1999 and the call must still
      // be pending. The async variant also lets promise callbacks run, so `ended` is up to date
      // when it is checked.
      await vi.advanceTimersByTimeAsync(limit - 1);
      // The source text of the call serves as the failure message and so identifies the row.
      expect(ended, String(call)).not.toHaveBeenCalled();
      await vi.advanceTimersByTimeAsync(1);
      expect(ended, String(call)).toHaveBeenCalledOnce();
    }
  });
});

describe('saving a credential', () => {
  // The target is a flat name, but the engine's configuration is nested: 'fishAudioKey' ends up as
  // `tts.fishKey`, for example.
  it.each([
    ['opencodeGoApiKey', { opencodeGo: { apiKey: 'k' } }],
    ['fishAudioKey', { tts: { fishKey: 'k' } }],
    ['openaiImageApiKey', { imageGen: { key: 'k' } }],
    ['boxToken', { box: { token: 'k' } }],
  ])('writes %s to its own configuration field', async (target, body) => {
    const sent = stubFetch({});
    await saveCredential(api, target, 'k');
    // An array in `toMatchObject` must match in length, so these targets are saved with a single
    // request.
    expect(sent).toMatchObject([{ path: '/api/config', init: { method: 'PUT' }, body }]);
  });

  it('switches no bot to a first Anthropic key, and keeps an earlier choice', async () => {
    // Saving this key takes two requests. The first answer tells whether a key is already
    // configured, and the second belongs to the write, hence index 1. A failed first request
    // counts as no key yet, so `everyClaudeBot: false` is sent.
    const first = stubFetch({ status: 500 }, {});
    await saveCredential(api, 'anthropicApiKey', 'k');
    expect(first[1]?.body).toEqual({ anthropic: { key: 'k', everyClaudeBot: false } });
    // With a key already configured, the field must be missing altogether, because sending false
    // would overwrite the earlier choice.
    const second = stubFetch({ body: { anthropic: { configured: true } } }, {});
    await saveCredential(api, 'anthropicApiKey', 'k');
    expect(second[1]?.body).toEqual({ anthropic: { key: 'k' } });
  });

  // 'constructor' is a property that ordinary objects inherit, so a plain lookup in a table of
  // targets would find something for it.
  it.each(['customSecret', 'constructor', ''])(
    'rejects the unknown target "%s"',
    async (target) => {
      const sent = stubFetch({});
      await expect(saveCredential(api, target, 'k')).rejects.toMatchObject({
        status: 400,
        code: 'unsupported_credential',
      });
      // The target has to be checked before anything is sent.
      expect(sent).toEqual([]);
    },
  );
});

describe('live calls', () => {
  // Has no final line break, although SDP ends each line with CRLF. The expected result below
  // shows that the function adds it.
  const sdpAnswer = 'v=0\r\na=x';

  // The id may stand in `call.callId`, `callId` or `call.id`, and the SDP in `transport.sdp` or
  // `answer`, at the top or inside `call`. In the third row the blank `sdp` must be passed over in
  // favour of `answer`.
  it.each([
    [{ call: { callId: 'c' }, transport: { type: 'WebRTC', sdp: sdpAnswer } }],
    [{ callId: 'c', answer: sdpAnswer }],
    [{ call: { id: 'c', transport: { sdp: ' ' }, answer: sdpAnswer } }],
  ])('reads a started call from every response format: %j', async (body) => {
    stubFetch({ body });
    expect(await startLiveSession(api, 'b', 't', 'offer')).toEqual({
      callId: 'c',
      sdp: `${sdpAnswer}\r\n`,
    });
  });

  it.each([
    [{ callId: 'c', transport: { type: 'Relay' } }, 501, 'live_transport_unsupported'],
    [{ callId: 'c', transport: {} }, 502, 'live_session_incomplete'],
  ])('ends a call that the page cannot join: %j', async (body, status, code) => {
    // The 500 answers the request that ends the call. The caller must still get the error about
    // the transport, not the one from this cleanup.
    const sent = stubFetch({ body }, { status: 500 });
    await expect(startLiveSession(api, 'b', '', 'offer')).rejects.toMatchObject({ status, code });
    // The empty thread id is left out of the body instead of being sent as an empty string.
    expect(sent[0]?.body).toEqual({ botId: 'b', sdp: 'offer', client: 'web' });
    expect(sent[1]).toMatchObject({ path: '/api/live/call/end', body: { callId: 'c' } });
  });

  it('starts a relay call only from a complete response, and ends it otherwise', async () => {
    const session = { session_id: 's', region: 'eu' };
    const transport = { type: 'fish', session, relayToken: 'r' };
    const sent = stubFetch({ body: { callId: 'c', transport } });
    expect(await startRelaySession656(api, 'b', 't', true)).toEqual({ callId: 'c', transport });
    expect(sent[0]?.body).toEqual({ botId: 'b', threadId: 't', client: 'web', verbatim: true });
    // Each gap spoils one part of an otherwise complete transport: the type is compared with its
    // case, the token must not be empty, and the session id must be text.
    for (const gap of [{ type: 'Fish' }, { relayToken: '' }, { session: { session_id: 1 } }]) {
      const calls = stubFetch({ body: { callId: 'c', transport: { ...transport, ...gap } } });
      await expect(startRelaySession656(api, 'b')).rejects.toMatchObject({ status: 502 });
      expect(calls[1]?.path).toBe('/api/live/call/end');
    }
  });

  it('reads the current call, or null without one', async () => {
    // `callId` takes precedence over `id`, and a start time of 0 is treated as absent.
    stubFetch({ body: { call: { callId: 'c', id: 'x', startedAt: 0, muted: true } } });
    expect(await getLiveCall(api)).toEqual({ id: 'c', muted: true });
    stubFetch({ body: { call: null } });
    expect(await getLiveCall(api)).toBeNull();
  });
});

describe('responses', () => {
  it('returns the voices despite an error, and rejects only if the list is empty', async () => {
    const error = 'Bad key sk-1234567890abcdefghijklmnop';
    stubFetch({ body: { error, voices: [{ voiceId: 'v', label: 'Vera' }] } });
    expect(await getVoices(api)).toEqual([{ id: 'v', name: 'Vera' }]);
    stubFetch({ body: { error, voices: [] } });
    // Turns the rejection into a value so that two checks can examine it. A list returned by
    // mistake would fail the first of them.
    const failure = await getVoices(api).catch((reason: unknown) => reason);
    // The status stays 200 because the HTTP request itself succeeded and only its body reports the
    // error.
    expect(failure).toMatchObject({ status: 200, code: 'tts_voices_failed' });
    expect(String(failure)).not.toContain('1234567890');
  });

  it('uses the default limits when reading, but not when saving', async () => {
    stubFetch({ body: [] });
    expect((await getTolvaLimits(api)).defaulted).toHaveLength(7);
    // The same empty list answers the save, which must yield undefined rather than a set of
    // defaults that could pass for saved values.
    expect(await patchTolvaLimits(api, { maxBots: 3 })).toBeUndefined();
  });

  it('reads model groups from a bare list or an object', async () => {
    // Bots may be objects or plain ids, and the empty entry is dropped. The double space in the
    // name must survive.
    const group = { id: 'g', name: 'composio  two', bots: [{ id: 'b' }, 'c', ''] };
    const expected = [{ id: 'g', name: 'composio  two', botIds: ['b', 'c'], fallback: [] }];
    // The second group of the bare list has no name and must disappear, so both bodies give the
    // same result.
    for (const body of [[group, { id: 'x' }], { groups: [group] }]) {
      stubFetch({ body });
      expect(await getModelGroups(api)).toEqual(expected);
    }
  });

  it('rejects a new provider account without an ID', async () => {
    const sent = stubFetch({ body: { instances: [] } });
    await expect(addProviderAccount(api, 'antigravity', 'Work')).rejects.toMatchObject({
      code: 'bad_instance',
    });
    // The request was sent all the same; the call rejects because the answer contains no new
    // account.
    expect(sent[0]).toMatchObject({
      path: '/api/instances/antigravity-accounts',
      body: { displayName: 'Work', sourceInstanceId: 'antigravity' },
    });
  });

  it('reports a failed media test and the progress of an install', async () => {
    // An error text outweighs `ok: true`.
    stubFetch({ body: { ok: true, error: 'No credit' } });
    expect(await testMedia656(api, 'images', {})).toEqual({ ok: false, message: 'No credit' });
    stubFetch({ body: { installing: true, step: { phase: 'downloading', bytes: 5 } } });
    expect(await getProviderInstall(api, 'a')).toEqual({
      installing: true,
      step: { phase: 'downloading', bytes: 5, total: null },
    });
  });

  it('keeps the skill names of a setup import unchanged, and drops unsafe links', async () => {
    // A skill without a source gets 'other', one without a name is dropped, and a value that is no
    // list becomes an empty one.
    stubFetch({ body: { skills: [{ name: 'composio-mail' }, {}], tools: 'none' } });
    expect(await getSetupDetection(api)).toEqual({
      skills: [{ name: 'composio-mail', source: 'other' }],
      tools: [],
    });
    // A link with a `javascript:` address is discarded, and 1 does not count as true.
    stubFetch({ body: { link: { url: 'javascript:alert(1)' }, available: 1 } });
    expect(await getGrokConnector(api)).toEqual({
      available: false,
      link: undefined,
      arrived: [],
      assets: [],
      handoffs: [],
    });
  });
});
