// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { assertOnline, setOfflineMode } from '../../../engine/client/requestCore';
import { deviceStorage, tabStorage } from '../../../engine/deviceStorage';
import { EngineError } from '../../../engine/errors';
import type { Session } from '../../../engine/records/types';
import { storedValue } from '../../../engine/storedValue';
import { connectedEngine, makeBot, makeEngine, runtime, session, settle } from '../testEngine';
import { hasSessionHint } from './sessionHint';

// Only the four timer functions are faked. Promises keep running for real, so awaited engine calls
// still finish, while delayed work such as the session recheck waits for advanceTimersByTime.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
});
afterEach(() => {
  // The offline flag belongs to the request module, not to an engine, so a test that ends offline
  // would otherwise make requests of the next test fail.
  setOfflineMode(false);
  vi.useRealTimers();
});

const snapshotKey = 'tolva-offline-context-v1';
/**
 * Reads the offline flag indirectly: assertOnline throws while offline mode is on, and the catch
 * turns that into true. The path is just a sample argument.
 */
const isOffline = () => {
  try {
    assertOnline('/api/bots');
    return false;
  } catch {
    return true;
  }
};

it('opens the default bot, its thread and the stream, and saves an offline snapshot', async () => {
  const { engine, calls, page, device } = await connectedEngine();
  expect(engine.get()).toMatchObject({
    authPhase: 'connected',
    selection: { botId: 'a', threadId: 'a-main' },
    loading: false,
    livePhase: 'open',
  });
  expect(calls.getThread).toHaveBeenCalledWith('a-main', true, undefined, false);
  expect(page.streams).toBe(1);
  expect(device.read(snapshotKey)).toContain('"a-main"');
  // setSignedIn writes the hint on each successful check, so the next start on this device can
  // rely on it before the engine answers.
  expect(hasSessionHint(device)).toBe(true);
});

it('sends one request for two simultaneous session checks', async () => {
  const { engine, calls } = makeEngine();
  // The second call starts while the first is still running, so checkSession hands back the
  // promise it already holds and both callers get the same answer.
  const answers = await Promise.all([engine.checkSession(), engine.checkSession()]);
  expect(answers).toEqual([true, true]);
  expect(calls.getSession).toHaveBeenCalledTimes(1);
});

describe('on a device that was signed in last time', () => {
  /** Starts the engine state and holds back the answer to the first session check. */
  async function startWithHint() {
    const parts = makeEngine();
    // The hint has to be in the storage before start() runs, because it is what makes the engine
    // ask for the bots early.
    parts.device.write('tolva-session-hint-v83', '1');
    // This placeholder is replaced at once: a Promise runs its executor synchronously, so the
    // returned `answer` is already the real resolve function. Calling it delivers the session.
    let answer = (_: Session) => {};
    // Only the first check is held back. Later checks get the default answer of the mock, which
    // the test of a refused session relies on.
    parts.calls.getSession.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
    parts.engine.start();
    await settle();
    return { ...parts, answer };
  }

  it('asks for the bots together with the session, and shows them after its answer', async () => {
    const { engine, calls, answer } = await startWithHint();
    expect(calls.getBots).toHaveBeenCalledTimes(1);
    // The early bots may already have arrived here, but they must stay out of the state until the
    // session is confirmed.
    expect(engine.get()).toMatchObject({ authPhase: 'loading', allBots: [] });
    answer(session);
    await settle();
    expect(engine.get().bots.map(({ id }) => id)).toEqual(['a', 'b']);
    // The new event stream loads them once more.
    expect(calls.getBots).toHaveBeenCalledTimes(2);
  });

  it('asks again if the early answer failed', async () => {
    const parts = makeEngine();
    parts.device.write('tolva-session-hint-v83', '1');
    // Only the early request fails. The next one succeeds, so the failure must leave neither an
    // error in coreError nor an empty list.
    parts.calls.getBots.mockRejectedValueOnce(new EngineError('', 503));
    parts.engine.start();
    await settle();
    expect(parts.engine.get()).toMatchObject({ authPhase: 'connected', coreError: null });
    expect(parts.engine.get().bots).toHaveLength(2);
  });

  it('leaves the decision to the session check, and forgets the bots of a refused one', async () => {
    const { engine, calls, page, answer } = await startWithHint();
    // A rejected request for bots arrives while the phase is 'loading'. onAuthLost then returns
    // without acting, because the running check will settle the matter.
    page.loseAuth('/api/bots');
    expect(engine.get().authPhase).toBe('loading');
    answer({ kind: 'anonymous' });
    await settle();
    expect(engine.get()).toMatchObject({ authPhase: 'pairing', allBots: [] });
    // The held answer was used up, so this check gets the default signed-in session. The bots must
    // be requested anew instead of reusing those fetched for the refused session.
    await engine.checkSession();
    await settle();
    expect(engine.get().bots).toHaveLength(2);
    // The refused ones, the new ones, and those that the event stream loads.
    expect(calls.getBots).toHaveBeenCalledTimes(3);
  });
});

describe('a failed session check', () => {
  // Statuses 0 and 404 do not refuse the session, so handleFailure returns before it touches the
  // state. 401 does refuse it, and setSignedOut resets unreachable to false.
  it.each([
    [0, 'connected', false],
    [404, 'connected', false],
    [401, 'pairing', false],
  ])(
    'with status %s while connected, leads to the state "%s"',
    async (status, authPhase, unreachable) => {
      const { engine, calls } = await connectedEngine();
      calls.getSession.mockRejectedValue(new EngineError('', status));
      // The result is false even where the page stays connected: it tells whether this check
      // confirmed a session, not which phase the page is in.
      expect(await engine.checkSession()).toBe(false);
      expect(engine.get()).toMatchObject({ authPhase, unreachable });
    },
  );

  // 503 counts as an offline error, but without a snapshot openOffline yields false and the code
  // falls through to the sign-in page. 500 skips the offline attempt and is still marked
  // unreachable. 404 proves that the engine answered, so the flag stays false.
  it.each([
    [503, true],
    [500, true],
    [404, false],
  ])(
    'with status %s at the start and nothing stored, marks the engine unreachable: %s',
    async (status, unreachable) => {
      const { engine, calls } = makeEngine();
      calls.getSession.mockRejectedValue(new EngineError('', status));
      await engine.checkSession();
      expect(engine.get()).toMatchObject({ authPhase: 'pairing', unreachable });
    },
  );
});

// The last column is the hint afterwards. The service row keeps it although the page shows the
// sign-in state, because applySession passes true to setSignedOut there.
it.each([
  ['an anonymous visitor', { kind: 'anonymous' }, 'pairing', false],
  [
    "a background service on the engine's computer",
    { kind: 'loopback', scopes: [], trust: 'service' },
    'pairing',
    true,
  ],
  ["the user on the engine's computer", { kind: 'loopback', scopes: [] }, 'connected', true],
  ['a cloud account', { kind: 'cloud_account', id: 'c' }, 'cloud_cabinet', true],
])('selects the sign-in state after a session check: %s', async (_, answer, authPhase, hint) => {
  const { engine, calls, device } = makeEngine();
  // Writing the hint first gives the last column its meaning: false shows that the check removed
  // it, not that it was missing from the beginning.
  device.write('tolva-session-hint-v83', '1');
  calls.getSession.mockResolvedValue(answer as Session);
  await engine.checkSession();
  expect(engine.get().authPhase).toBe(authPhase);
  expect(hasSessionHint(device)).toBe(hint);
});

it('keeps a cloud account signed in while its engine is unavailable', async () => {
  const { engine, calls } = makeEngine();
  const account = { kind: 'cloud_account', id: 'c', tenantStatus: 'provisioning' };
  calls.getSession.mockResolvedValue(account as Session);
  await engine.checkSession();
  // From 'cloud_cabinet', statuses 0 and 503 leave phase and account untouched. Only the 401 after
  // the loop is a refusal that ends the session.
  for (const status of [0, 503]) {
    calls.getSession.mockRejectedValue(new EngineError('', status));
    await engine.checkSession();
    expect(engine.get()).toMatchObject({ authPhase: 'cloud_cabinet', cloudSession: account });
  }
  calls.getSession.mockRejectedValue(new EngineError('', 401));
  await engine.checkSession();
  expect(engine.get().authPhase).toBe('pairing');
});

it('opens the last workspace offline, and reconnects automatically', async () => {
  const first = await connectedEngine();
  first.engine.selectThread('b', 'b-2');
  first.engine.stop();

  // The second engine is built from the parts of the first, so it finds the snapshot that was
  // saved there with thread b-2 selected.
  const { engine, calls, page } = makeEngine(first);
  calls.getSession.mockRejectedValue(new EngineError('', 0, undefined, true));
  engine.start();
  await settle();
  expect(engine.get()).toMatchObject({
    authPhase: 'offline',
    livePhase: 'offline',
    loading: false,
    selection: { botId: 'b', threadId: 'b-2' },
  });
  // The title can only come from the snapshot, since no thread is requested in offline mode.
  expect(engine.get().selectedTask?.title).toBe('b-2');
  expect(isOffline()).toBe(true);
  expect(calls.getThread).not.toHaveBeenCalled();

  // While the device itself reports no network, the 15 s retry passes without a request, so the
  // count stays at the one check made at the start.
  page.isDeviceOffline = true;
  vi.advanceTimersByTime(15_000);
  expect(calls.getSession).toHaveBeenCalledTimes(1);
  page.isDeviceOffline = false;
  calls.getSession.mockResolvedValue(session);
  vi.advanceTimersByTime(15_000);
  await settle();
  expect(engine.get().authPhase).toBe('connected');
  expect(engine.get().selection?.threadId).toBe('b-2');
  expect(isOffline()).toBe(false);
  // Once connected, the retries must end. 60 s would have room for four more of the 15 s steps,
  // yet the count may not grow.
  const checks = calls.getSession.mock.calls.length;
  vi.advanceTimersByTime(60_000);
  expect(calls.getSession).toHaveBeenCalledTimes(checks);
});

it('ends the session when the event stream fails repeatedly and the check returns 401', async () => {
  const { engine, calls, page } = await connectedEngine();
  // A single interruption is normal and causes no session check.
  page.stream?.onRetry?.(1);
  expect(calls.getSession).toHaveBeenCalledTimes(1);
  calls.getSession.mockRejectedValue(new EngineError('', 401));
  // The second retry in a row is what triggers a session check, and its 401 then signs the page
  // out.
  page.stream?.onRetry?.(2);
  await settle();
  expect(engine.get().authPhase).toBe('pairing');
});

it('checks the session once after several rejected requests', async () => {
  const { engine, calls, page } = await connectedEngine();
  // The engine reads its time from page.now, not from the fake timers. 1200 ms after the connect
  // lies inside the 5000 ms guard, so the check is delayed by 5000 - 1200 + 50 = 3850 ms.
  page.now += 1200;
  page.loseAuth('/api/bots');
  // The second rejection finds a recheck already planned and adds none, which is why the total
  // ends at two checks.
  page.loseAuth('/api/routines');
  // One millisecond before the planned moment nothing has been asked yet. The answer is changed
  // here, and the remaining millisecond sets off the check.
  vi.advanceTimersByTime(3849);
  expect(calls.getSession).toHaveBeenCalledTimes(1);
  calls.getSession.mockResolvedValue({ kind: 'anonymous' });
  vi.advanceTimersByTime(1);
  await settle();
  expect(calls.getSession).toHaveBeenCalledTimes(2);
  expect(engine.get().authPhase).toBe('pairing');
  expect(engine.get().notice).toMatch(/^Your session ended/);
  expect(page.clearPendingInvite).toHaveBeenCalledTimes(1);
  expect(page.stream).toBeNull();
});

describe('protecting personal data', () => {
  // The array is shared by the tests of this block, so it is emptied before each one. It records
  // the reason of each sign-out event in order.
  const reasons: unknown[] = [];
  const note = (event: Event) => reasons.push((event as CustomEvent).detail.reason);
  beforeEach(() => {
    reasons.length = 0;
    window.addEventListener('tolva:signed-out', note);
  });
  afterEach(() => window.removeEventListener('tolva:signed-out', note));

  it('clears everything after signing out', async () => {
    const test = await connectedEngine();
    const { engine, calls, page, device, tab } = test;
    // The rejection with 405 makes the engine keep the follow-up in its own queue, which is stored
    // in the tab and can then be checked for removal.
    calls.sendFollowUp579.mockRejectedValue(new EngineError('', 405));
    page.emit(
      runtime('turn.started'),
      runtime('content.delta', { streamKind: 'reasoning', turnId: 't', delta: 'secret' }),
    );
    page.drawFrame();
    await engine.queueMessage579('later', 's1');
    // The reasoning text is expected in the tab storage only after this delay. Without the step
    // there would be nothing stored for the sign-out to clear.
    vi.advanceTimersByTime(400);
    expect(tab.read('tolva.seq65.reasoning')).toContain('secret');
    expect(tab.read('tolva-follow-ups-v1')).toContain('later');

    // Holds back a bots request that began before the sign-out. Its answer arrives afterwards and
    // must not bring the old bots back into the state.
    let answerLate = (_bots: typeof test.bots) => {};
    calls.getBots.mockReturnValue(new Promise((resolve) => (answerLate = resolve)));
    void engine.refreshBots();
    calls.getSession.mockResolvedValue({ kind: 'anonymous' });
    expect(await engine.logout()).toBe(true);
    answerLate(test.bots);
    await settle();
    // Lets any delayed write run after the sign-out, so a late save that put the old reasoning
    // back would be noticed below.
    vi.advanceTimersByTime(400);

    expect(engine.get()).toMatchObject({
      authPhase: 'pairing',
      allBots: [],
      threadsSeq70: {},
      reasoningStore: {},
      localQueue: [],
      selection: null,
      notice: null,
    });
    expect(device.read(snapshotKey)).toBeNull();
    expect(tab.read('tolva.seq65.reasoning')).toBe('{}');
    expect(tab.read('tolva-follow-ups-v1')).toBeNull();
    expect(reasons).toEqual(['signed-out']);
  });

  it('clears and reloads the workspace when the engine reports another session', async () => {
    const { engine, calls, page, bots } = await connectedEngine();
    page.emit(runtime('turn.started'));
    calls.getSession.mockResolvedValue({ ...session, id: 's2' } as Session);
    calls.getBots.mockResolvedValue(bots.slice(1));
    const stored: string[] = [];
    // The phases are collected on each state change, because the cleared state in between is gone
    // again by the time the check has settled.
    const end = engine.subscribe(() => stored.push(engine.get().authPhase));
    await engine.checkSession();
    await settle();
    end();
    expect(stored).toContain('loading');
    expect(engine.get()).toMatchObject({ authPhase: 'connected', liveBusySeq70: {} });
    // The reloaded list holds only bot b, which shows that the workspace was fetched again and not
    // carried over from the former session.
    expect(engine.get().bots.map((bot) => bot.id)).toEqual(['b']);
    expect(page.streams).toBe(2);
    expect(reasons).toEqual(['other-session']);
  });

  it('clears the data when another account has signed in in another tab', async () => {
    const { engine, calls, page } = await connectedEngine();
    // The stream naming the current session causes no request. Only a different id, as with s2
    // below, starts a session check.
    page.stream?.onSession?.('s1');
    expect(calls.getSession).toHaveBeenCalledTimes(1);
    calls.getSession.mockResolvedValue({ ...session, id: 's2' } as Session);
    page.stream?.onSession?.('s2');
    await settle();
    expect(engine.get().session).toMatchObject({ id: 's2' });
    expect(reasons).toEqual(['other-session']);
  });

  it('keeps the data when the same session returns after it had ended', async () => {
    const { engine, calls } = await connectedEngine();
    // One anonymous answer ends the session, then the default session returns. setSignedOut keeps
    // the bots and the last identity, so the second check sees the same identity and clears
    // nothing. It also removes the notice about the ended session.
    calls.getSession.mockResolvedValueOnce({ kind: 'anonymous' });
    await engine.checkSession();
    expect(engine.get().bots).toHaveLength(2);
    await engine.checkSession();
    expect(engine.get()).toMatchObject({ authPhase: 'connected', notice: null });
    expect(reasons).toEqual([]);
  });
});

it.each(['signs out', 'is replaced by another user'])(
  'keeps an unsent follow-up for its author when the author %s',
  async (way) => {
    localStorage.clear();
    sessionStorage.clear();
    // archivePersonalData and restorePersonalData take no storage argument, so the engine has to
    // work on the real device and tab storage here instead of the test doubles. Both are emptied
    // first, as they outlive a single test.
    const { engine, calls, page, bots } = makeEngine({ device: deviceStorage, tab: tabStorage });
    // Signs in by changing what the next check returns. Fields not given keep the values of the
    // default session, so passing only an id means the same person in a new session.
    const signIn = async (next: Partial<Session>, theirs = bots) => {
      calls.getBots.mockResolvedValue(theirs);
      calls.getSession.mockResolvedValue({ ...session, ...next } as Session);
      await engine.checkSession();
      await settle();
    };
    engine.start();
    await settle();
    calls.sendFollowUp579.mockRejectedValue(new EngineError('', 405));
    // The send never settles, so the follow-up is still unconfirmed when its author leaves and has
    // to be kept.
    calls.sendMessage.mockReturnValue(new Promise(() => {}));
    page.emit(runtime('turn.started'));
    await engine.queueMessage579('later', 's1');
    // The end of the turn releases the queue, which leads to the first of the two sends counted in
    // this test.
    page.emit(runtime('turn.completed'));
    await settle();
    expect(calls.sendMessage).toHaveBeenCalledTimes(1);

    // In the other case there is no logout: applySession itself finds data of another person and
    // archives it before the new one is signed in.
    if (way === 'signs out') {
      calls.getSession.mockResolvedValue({ kind: 'anonymous' });
      await engine.logout();
    }
    await signIn({ id: 's2', label: 'Somebody else' }, [makeBot('theirs')]);
    expect(engine.get().localQueue).toEqual([]);
    expect(tabStorage.read('tolva-follow-ups-v1')).toBeNull();
    expect(calls.sendMessage).toHaveBeenCalledTimes(1);

    // The id is new but the label is the author's again, so the archived follow-up is restored and
    // sent a second time. Both sends carry the 's1' that was given to queueMessage579.
    await signIn({ id: 's3' });
    expect(calls.sendMessage.mock.calls.map((call) => call[3])).toEqual(['s1', 's1']);
    engine.stop();
  },
);

it('shows stored data only to its owner when another account signs in', async () => {
  localStorage.clear();
  sessionStorage.clear();
  const { engine, calls } = makeEngine({ device: deviceStorage, tab: tabStorage });
  engine.start();
  await settle();
  const collected = storedValue({ key: 'tolva.bookmarks69.v1', initial: '', read: (text) => text });
  const end = collected.subscribe(() => {});
  collected.set('of the first');
  // Ownership follows the person, not the session id: the first step already uses a new id and
  // still sees the text. The second person gets the initial empty value, and the third step brings
  // the text back from the archive.
  for (const [label, seen] of [
    ['Laptop', 'of the first'],
    ['Somebody else', ''],
    ['Laptop', 'of the first'],
  ] as const) {
    calls.getSession.mockResolvedValue({ ...session, id: label, label } as Session);
    await engine.checkSession();
    expect(collected.get()).toBe(seen);
  }
  end();
  engine.stop();
});

it('shows a notice and stays signed in when signing out fails', async () => {
  const { engine, calls, page } = await connectedEngine();
  calls.logout.mockRejectedValue(new EngineError('', 500));
  // A failed logout must not clear anything locally, since the session may still be valid on the
  // engine.
  expect(await engine.logout()).toBe(false);
  expect(engine.get().notice).toBeTruthy();
  expect(engine.get().authPhase).toBe('connected');
  page.cloudLogout.mockResolvedValue({ ok: false, status: 500 });
  expect(await engine.cloudLogout()).toBe(false);
  expect(engine.get().authPhase).toBe('connected');
  // A 401 means that there is no session left to end, so it counts as a successful sign-out,
  // unlike the 500 above.
  page.cloudLogout.mockResolvedValue({ ok: false, status: 401 });
  expect(await engine.cloudLogout()).toBe(true);
  expect(engine.get().authPhase).toBe('pairing');
});
