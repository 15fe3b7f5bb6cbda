// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { EngineError } from '../../engine/errors';
import type { Session } from '../../engine/records/types';
import { lazyStoreActions } from './lazyStoreActions';
import { fakeClient, fakeEngine, pending } from './testing/fakes';
import { createWorkspaceStore } from './workspaceStore';

const session = (id: string) => ({ kind: 'session', id }) as Session;

await lazyStoreActions.load();

function setUp() {
  const { api, method } = fakeClient();
  const engine = fakeEngine({ authPhase: 'loading', session: null });
  method('getInbox').mockResolvedValue([{ id: 'i' }]);
  method('getInboxCount').mockResolvedValue(1);
  return { engine, method, store: createWorkspaceStore(engine.state, api) };
}

const showPage = (visibilityState: DocumentVisibilityState) =>
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue(visibilityState);

describe('polls', () => {
  beforeEach(() => vi.useFakeTimers());
  afterEach(() => vi.useRealTimers());

  it('reads the inbox every minute while connected and visible', async () => {
    const { engine, method, store } = setUp();
    const reads = () => method('getInbox').mock.calls.length;
    store.start();
    expect(reads()).toBe(0);

    showPage('hidden');
    engine.set({ authPhase: 'connected', session: session('a') });
    expect(reads()).toBe(1);
    await vi.advanceTimersByTimeAsync(300_000);
    expect(reads()).toBe(1);
    showPage('visible');
    await vi.advanceTimersByTimeAsync(60_000);
    expect(reads()).toBe(2);
    expect(store.get()).toMatchObject({ inbox: [{ id: 'i' }], inboxCount: 1 });

    engine.set({ authPhase: 'offline', session: null });
    await vi.advanceTimersByTimeAsync(120_000);
    expect(reads()).toBe(2);
    engine.set({ authPhase: 'connected', session: session('a') });
    expect(reads()).toBe(3);
    store.stop();
    await vi.advanceTimersByTimeAsync(120_000);
    expect(reads()).toBe(3);
  });

  it('reads the inbox at once when a bot asks for something', async () => {
    const { engine, method, store } = setUp();
    engine.set({ authPhase: 'connected', session: session('a'), inboxChanges: 0 });
    store.start();
    engine.set({ inboxChanges: 1 });
    expect(method('getInbox').mock.calls).toHaveLength(2);
    store.stop();
  });

  it('follows a GitHub sign-in until it is done', async () => {
    const { method, store } = setUp();
    store.start();
    method('startGithub').mockResolvedValue({ state: 'signing-in', userCode: 'AB-12' });
    method('getGithub')
      .mockResolvedValueOnce({ state: 'signing-in' })
      .mockResolvedValue({ state: 'signed-in' });
    await store.startGithub();
    expect(store.get().github?.userCode).toBe('AB-12');
    expect(method('getGithub')).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(20_000);
    expect(method('getGithub').mock.calls).toEqual([[false], [false]]);
    expect(store.get().github?.state).toBe('signed-in');
    store.stop();
  });
});

describe('loading', () => {
  it('needs both the inbox and its count', async () => {
    const { method, store } = setUp();
    await store.loadInbox();
    method('getInbox').mockResolvedValue([]);
    method('getInboxCount').mockRejectedValue(new EngineError('down', 500));
    await store.loadInbox();
    expect(store.get()).toMatchObject({
      inbox: [{ id: 'i' }],
      inboxCount: 1,
      inboxError: expect.any(String),
    });
  });

  it('shows only the skills of the bot asked for last', async () => {
    const { method, store } = setUp();
    method('getSkills').mockResolvedValueOnce([{ name: 'old' }]);
    await store.loadSkills('z');
    const ofA = pending();
    method('getSkills')
      .mockReturnValueOnce(ofA.promise)
      .mockResolvedValueOnce([{ name: 'b' }]);
    const slow = store.loadSkills('a');
    expect(store.get().skills).toEqual([]);
    await store.loadSkills('b', 't');
    ofA.resolve([{ name: 'a' }]);
    await slow;
    expect(method('getSkills')).toHaveBeenLastCalledWith('b', 't');
    expect(store.get().skills).toEqual([{ name: 'b' }]);
  });

  it('keeps the storage meter when a library cannot be read', async () => {
    const { method, store } = setUp();
    const storage = { usedBytes: 1, maxBytes: 2 };
    method('getAttachmentStorage').mockResolvedValue(storage);
    await store.loadLibrary('a');
    expect(store.get().library).not.toBeNull();
    method('getLibrary').mockRejectedValue(new EngineError('down', 500));
    await store.loadLibrary('b');
    expect(store.get()).toMatchObject({ library: null, storage, libraryError: expect.any(String) });
  });

  it('takes what it can get of the profile and names the first failure', async () => {
    const { method, store } = setUp();
    const teamMap = { running: [], queued: [], collaborations: [] };
    method('getTeamMap').mockResolvedValueOnce(teamMap);
    method('getPublishedApps').mockResolvedValueOnce([{ id: 'app' }]);
    method('getSkillBurgers').mockResolvedValueOnce([{ name: 'skill' }]);
    await store.loadProfileData();
    expect(store.get().profileError).toBeNull();

    const moved = { ...teamMap, running: [{ id: 'r', label: 'News' }] };
    method('getTeamMap').mockResolvedValueOnce(moved);
    method('getPublishedApps').mockRejectedValueOnce(new EngineError('slow down', 429));
    method('getSkillBurgers').mockRejectedValueOnce(new EngineError('down', 500));
    await store.loadProfileData();
    expect(store.get()).toMatchObject({
      teamMap: moved,
      publishedApps: [{ id: 'app' }],
      skillBurgers: [{ name: 'skill' }],
      profileError: expect.stringMatching(/^Too many requests/),
    });
  });
});

describe('changes', () => {
  it('give the answer after the vault was read again', async () => {
    const { method, store } = setUp();
    const vault = { secrets: [], logins: [], managers: [] };
    method('deleteVaultSecret').mockResolvedValue({ keysOff: ['openai'] });
    method('getVault').mockResolvedValue(vault);
    expect(await store.deleteVaultSecret('s')).toEqual({ keysOff: ['openai'] });
    expect(store.get().vault).toBe(vault);
  });

  it('that fail are handed on and read nothing again', async () => {
    const { method, store } = setUp();
    method('markInbox').mockRejectedValue(new EngineError('gone', 404));
    await expect(store.markInbox('i', 'done')).rejects.toThrow('gone');
    expect(method('getInbox')).not.toHaveBeenCalled();
  });

  it('verify GitHub only after a token', async () => {
    const { method, store } = setUp();
    const read = method('getGithub');
    await store.githubToken('t');
    await store.cancelGithub();
    await store.signOutGithub();
    expect(read.mock.calls).toEqual([[true], [false], [false]]);
  });
});

describe('another person', () => {
  it('sees nothing of the last one after a sign-out, also from late answers', async () => {
    const { engine, method, store } = setUp();
    engine.set({ authPhase: 'connected', session: session('a') });
    store.start();
    await store.loadVault();
    const late = pending();
    method('getEmail').mockReturnValue(late.promise);
    const load = store.loadEmail();

    window.dispatchEvent(new Event('tolva:signed-out'));
    late.resolve({ accounts: [{ address: 'ada@example.org' }] });
    await load;
    expect(store.get()).toMatchObject({ inbox: [], inboxCount: 0, vault: null, email: null });
    store.stop();
  });

  it('gets an inbox of their own when their session takes over', async () => {
    const { engine, method, store } = setUp();
    store.start();
    engine.set({ authPhase: 'connected', session: session('a') });
    await store.loadVault();
    engine.set({ authPhase: 'pairing', session: null });
    expect(store.get().vault).not.toBeNull();

    method('getInbox').mockResolvedValue([{ id: 'theirs' }]);
    engine.set({ authPhase: 'connected', session: session('b') });
    expect(store.get()).toMatchObject({ vault: null, inbox: [] });
    await vi.waitFor(() => expect(store.get().inbox).toEqual([{ id: 'theirs' }]));
    store.stop();
  });
});
