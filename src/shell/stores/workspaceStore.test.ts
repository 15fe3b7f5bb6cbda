// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { EngineError } from '../../engine/errors';
import type { Session } from '../../engine/records/types';
import { lazyStoreActions } from './lazyStoreActions';
import { fakeClient, fakeEngine, pending } from './testing/fakes';
import { createWorkspaceStore } from './workspaceStore';

/**
 * Sets only the kind and the id, which is enough to tell one session from another.
 */
const session = (id: string) => ({ kind: 'session', id }) as Session;

// Loaded before any test runs, because several tests expect a request directly after `start` or a
// change of the engine, without waiting in between.
await lazyStoreActions.load();

/**
 * Gives each test its own client, engine and store. The store is not started yet, so that a test
 * can first choose the state in which `start` finds the engine.
 */
function setUp() {
  const { api, method } = fakeClient();
  const engine = fakeEngine({ authPhase: 'loading', session: null });
  method('getInbox').mockResolvedValue([{ id: 'i' }]);
  method('getInboxCount').mockResolvedValue(1);
  return { engine, method, store: createWorkspaceStore(engine.state, api) };
}

/**
 * Overrides the getter, because `visibilityState` is read-only and cannot be assigned.
 */
const showPage = (visibilityState: DocumentVisibilityState) =>
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(visibilityState);

describe('polling', () => {
  // The fake clock must be in place before `start`, so that the timers of the store run on it.
  beforeEach(() => vi.useFakeTimers());
  afterEach(() => vi.useRealTimers());

  it('loads the inbox every minute while connected and visible', async () => {
    const { engine, method, store } = setUp();
    const reads = () => method('getInbox').mock.calls.length;
    store.start();
    // The engine is not connected yet, so there is nothing to poll.
    expect(reads()).toBe(0);

    showPage('hidden');
    engine.set({ authPhase: 'connected', session: session('a') });
    // The first load comes with the connection, even on a hidden page.
    expect(reads()).toBe(1);
    // Five intervals of 60 seconds pass, but a hidden page skips them all.
    await vi.advanceTimersByTimeAsync(300_000);
    expect(reads()).toBe(1);
    showPage('visible');
    await vi.advanceTimersByTimeAsync(60_000);
    expect(reads()).toBe(2);
    expect(store.get()).toMatchObject({ inbox: [{ id: 'i' }], inboxCount: 1 });

    engine.set({ authPhase: 'offline', session: null });
    // Two intervals pass without a load, because polling ends when the connection does.
    await vi.advanceTimersByTimeAsync(120_000);
    expect(reads()).toBe(2);
    engine.set({ authPhase: 'connected', session: session('a') });
    // The same session counts as a new beginning after the break, so the inbox loads without
    // waiting for the next minute.
    expect(reads()).toBe(3);
    store.stop();
    await vi.advanceTimersByTimeAsync(120_000);
    expect(reads()).toBe(3);
  });

  it('loads the inbox immediately when a bot requests something', async () => {
    const { engine, method, store } = setUp();
    // Connected before `start`, so `start` itself causes the first load and the raised counter the
    // second. No time passes on the clock.
    engine.set({ authPhase: 'connected', session: session('a'), inboxChanges: 0 });
    store.start();
    engine.set({ inboxChanges: 1 });
    expect(method('getInbox').mock.calls).toHaveLength(2);
    store.stop();
  });

  it('checks a GitHub sign-in until it is complete', async () => {
    const { method, store } = setUp();
    store.start();
    // This state is what makes the store begin checking GitHub.
    method('startGithub').mockResolvedValue({ state: 'signing-in', userCode: 'AB-12' });
    method('getGithub')
      .mockResolvedValueOnce({ state: 'signing-in' })
      .mockResolvedValue({ state: 'signed-in' });
    await store.startGithub();
    expect(store.get().github?.userCode).toBe('AB-12');
    // Unlike the inbox, GitHub is not read when its polling begins, so the user code from the
    // first answer is still there.
    expect(method('getGithub')).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(20_000);
    // Twenty seconds have room for ten checks of 2 seconds each. Only two happen, because the
    // second finds `signed-in` and that ends the polling.
    expect(method('getGithub').mock.calls).toEqual([[false], [false]]);
    expect(store.get().github?.state).toBe('signed-in');
    store.stop();
  });
});

describe('loading', () => {
  it('keeps the inbox and its count when one of them fails to load', async () => {
    const { method, store } = setUp();
    await store.loadInbox();
    // The list alone would now load as empty. It must not be stored, because the count fails in
    // the same load.
    method('getInbox').mockResolvedValue([]);
    method('getInboxCount').mockRejectedValue(new EngineError('down', 500));
    await store.loadInbox();
    expect(store.get()).toMatchObject({
      inbox: [{ id: 'i' }],
      inboxCount: 1,
      inboxError: expect.any(String),
    });
  });

  it('shows only the skills of the last requested bot', async () => {
    const { method, store } = setUp();
    method('getSkills').mockResolvedValueOnce([{ name: 'old' }]);
    // Fills the list first, so that the clearing below can be seen.
    await store.loadSkills('z');
    const ofA = pending();
    method('getSkills')
      .mockReturnValueOnce(ofA.promise)
      .mockResolvedValueOnce([{ name: 'b' }]);
    const slow = store.loadSkills('a');
    // Checked without waiting: the old skills go when the load starts, not when it ends.
    expect(store.get().skills).toEqual([]);
    await store.loadSkills('b', 't');
    // The answer for `a` arrives after that for `b`, and must not replace it.
    ofA.resolve([{ name: 'a' }]);
    await slow;
    expect(method('getSkills')).toHaveBeenLastCalledWith('b', 't');
    expect(store.get().skills).toEqual([{ name: 'b' }]);
  });

  it('keeps the storage usage when the library fails to load', async () => {
    const { method, store } = setUp();
    const storage = { usedBytes: 1, maxBytes: 2 };
    method('getAttachmentStorage').mockResolvedValue(storage);
    await store.loadLibrary('a');
    expect(store.get().library).not.toBeNull();
    method('getLibrary').mockRejectedValue(new EngineError('down', 500));
    await store.loadLibrary('b');
    // The library is null because it is cleared before each load. The storage is not cleared, and
    // the failed load returns nothing to replace it.
    expect(store.get()).toMatchObject({ library: null, storage, libraryError: expect.any(String) });
  });

  it('updates the parts of the profile that load, and reports the first error', async () => {
    const { method, store } = setUp();
    const teamMap = { running: [], queued: [], collaborations: [] };
    method('getTeamMap').mockResolvedValueOnce(teamMap);
    method('getPublishedApps').mockResolvedValueOnce([{ id: 'app' }]);
    method('getSkillBurgers').mockResolvedValueOnce([{ name: 'skill' }]);
    // The first load succeeds completely, so that the second one has values to keep.
    await store.loadProfileData();
    expect(store.get().profileError).toBeNull();

    const moved = { ...teamMap, running: [{ id: 'r', label: 'News' }] };
    method('getTeamMap').mockResolvedValueOnce(moved);
    method('getPublishedApps').mockRejectedValueOnce(new EngineError('slow down', 429));
    method('getSkillBurgers').mockRejectedValueOnce(new EngineError('down', 500));
    await store.loadProfileData();
    // The team map is new, and the other two parts keep their first values. The error text belongs
    // to the 429, because the apps come before the skills in the list of requests.
    expect(store.get()).toMatchObject({
      teamMap: moved,
      publishedApps: [{ id: 'app' }],
      skillBurgers: [{ name: 'skill' }],
      profileError: expect.stringMatching(/^Too many requests/),
    });
  });
});

describe('changes', () => {
  it('return the result after the vault was reloaded', async () => {
    const { method, store } = setUp();
    const vault = { secrets: [], logins: [], managers: [] };
    method('deleteVaultSecret').mockResolvedValue({ keysOff: ['openai'] });
    method('getVault').mockResolvedValue(vault);
    expect(await store.deleteVaultSecret('s')).toEqual({ keysOff: ['openai'] });
    // The same object that `getVault` returned, so the reload had finished before the result came
    // back.
    expect(store.get().vault).toBe(vault);
  });

  it('pass on an error and reload nothing', async () => {
    const { method, store } = setUp();
    // The rejected change must reach the caller, and the reload that normally follows must not
    // run.
    method('markInbox').mockRejectedValue(new EngineError('gone', 404));
    await expect(store.markInbox('i', 'done')).rejects.toThrow('gone');
    expect(method('getInbox')).not.toHaveBeenCalled();
  });

  it('verify GitHub only after a token was entered', async () => {
    const { method, store } = setUp();
    const read = method('getGithub');
    await store.githubToken('t');
    await store.cancelGithub();
    await store.signOutGithub();
    // One read for each call, in this order. Only the read after entering the token asks for a
    // check.
    expect(read.mock.calls).toEqual([[true], [false], [false]]);
  });
});

describe('when the user changes', () => {
  it('clears all data after signing out, also from late responses', async () => {
    const { engine, method, store } = setUp();
    engine.set({ authPhase: 'connected', session: session('a') });
    store.start();
    await store.loadVault();
    // This answer is still open when the user signs out.
    const late = pending();
    method('getEmail').mockReturnValue(late.promise);
    const load = store.loadEmail();

    window.dispatchEvent(new Event('tolva:signed-out'));
    // Arrives after the store was cleared, and must not bring the account back.
    late.resolve({ accounts: [{ address: 'ada@example.org' }] });
    await load;
    expect(store.get()).toMatchObject({ inbox: [], inboxCount: 0, vault: null, email: null });
    store.stop();
  });

  it('loads a new inbox when another session starts', async () => {
    const { engine, method, store } = setUp();
    store.start();
    engine.set({ authPhase: 'connected', session: session('a') });
    await store.loadVault();
    engine.set({ authPhase: 'pairing', session: null });
    // Losing the session alone clears nothing, because the same person may connect again.
    expect(store.get().vault).not.toBeNull();

    method('getInbox').mockResolvedValue([{ id: 'theirs' }]);
    engine.set({ authPhase: 'connected', session: session('b') });
    // The data of the first session is gone at once, while the new inbox is still loading.
    expect(store.get()).toMatchObject({ vault: null, inbox: [] });
    await vi.waitFor(() => expect(store.get().inbox).toEqual([{ id: 'theirs' }]));
    store.stop();
  });
});
