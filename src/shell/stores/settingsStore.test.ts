// @vitest-environment jsdom
import { describe, expect, it, vi } from 'vitest';
import { deviceStorage, readJson } from '../../engine/deviceStorage';
import { EngineError } from '../../engine/errors';
import { lazyStoreActions } from './lazyStoreActions';
import { createSettingsStore } from './settingsStore';
import { fakeClient, fakeEngine, pending } from './testing/fakes';

// Loads the store actions up front, so that no test depends on when the lazy part arrives.
await lazyStoreActions.load();

/**
 * Each test gets its own store, client and engine, so values and call counts do not carry over.
 */
function setUp() {
  const { api, method } = fakeClient();
  const engine = fakeEngine();
  return { engine, method, store: createSettingsStore(engine.state, api) };
}

describe('loading', () => {
  it('keeps the last configuration when a later load fails', async () => {
    const { method, store } = setUp();
    const config = { privacy: {} };
    // The first call succeeds and the second fails, which is the order the two loads below rely
    // on.
    method('getConfig').mockResolvedValueOnce(config).mockRejectedValueOnce(new Error('down'));
    expect(await store.loadConfig()).toBe(config);
    expect(await store.loadConfig()).toBeNull();
    // The old configuration and the new error stand side by side: a failure sets `configError`
    // without clearing `config`.
    expect(store.get()).toMatchObject({ config, configError: expect.any(String) });
  });

  it('shows the usage of the last requested range, and stays loading until it arrives', async () => {
    const { method, store } = setUp();
    const june = pending();
    const july = pending();
    method('getUsage').mockReturnValueOnce(june.promise).mockReturnValueOnce(july.promise);
    // Both loads start before either is answered, so the first is already outdated when its
    // response comes.
    const loads = [store.loadUsage('1', '2', 'bot'), store.loadUsage('3', '4', 'model')];

    june.resolve({ from: '1' });
    await loads[0];
    // June's answer arrives first but belongs to the older request. It must neither appear as
    // `usage` nor end the loading state that July still needs.
    expect(store.get()).toMatchObject({ usage: null, usageLoading: true });
    july.resolve({ from: '3' });
    await loads[1];
    expect(store.get()).toMatchObject({ usage: { from: '3' }, usageLoading: false });
  });

  it('clears the voices when loading fails, and shows the error of the voice service', async () => {
    const { method, store } = setUp();
    // The error has status 200, so the text can only be chosen by its code and message, not by the
    // status.
    method('getVoices')
      .mockResolvedValueOnce([{ id: 'v', name: 'V' }])
      .mockRejectedValueOnce(new EngineError('Quota used up', 200, 'tts_voices_failed'));
    await store.loadVoices();
    // The first load stored a voice, so the empty list proves that the failure cleared it.
    expect(await store.loadVoices()).toEqual([]);
    expect(store.get()).toMatchObject({ voices: [], voicesError: 'Quota used up' });
  });
});

describe('saving', () => {
  it('stores the response, and passes on an error without a change', async () => {
    const { method, store } = setUp();
    const caps = { stops: 'everything' } as Parameters<typeof store.saveCaps>[0];
    method('saveUsageCaps')
      .mockResolvedValueOnce(caps)
      .mockRejectedValueOnce(new EngineError('no', 500));
    expect(await store.saveCaps(caps)).toBe(caps);
    // The copy is a different object from `caps`. It must reject with the engine's own error, and
    // the check below then finds the first response still stored.
    await expect(store.saveCaps({ ...caps })).rejects.toThrow('no');
    expect(store.get()).toMatchObject({ caps, capsError: null });
  });

  it('is not overwritten by a load that started earlier', async () => {
    const { method, store } = setUp();
    const old = pending();
    // The load stays open until the test resolves it, which lets the save begin and finish in
    // between.
    method('getConfig').mockReturnValue(old.promise);
    const saved = { features: { browser: false } };
    method('patchConfig').mockResolvedValue(saved);
    const load = store.loadConfig();
    await store.saveConfig(saved);
    // The outdated answer says `browser: true` and arrives last. If the order of arrival decided,
    // it would replace the saved `false`.
    old.resolve({ features: { browser: true } });
    await load;
    // `toBe` compares identity, so this passes only with the very object that `patchConfig`
    // returned.
    expect(store.get().config).toBe(saved);
  });
});

describe('import', () => {
  const refused = new EngineError('local only', 403);
  const broken = new EngineError('down', 500);
  const found = { skills: [], tools: [] };

  // Each row gives the answers for detection, look and connector, then only the fields that differ
  // from the defaults in the assertion. In the second row the connector does answer, yet
  // `connector` stays null, because a denied look sets `webOnly` and that discards it.
  it.each([
    ['when all requests are denied', refused, refused, refused, { webOnly: true }],
    [
      'when only the Grok request is denied',
      found,
      refused,
      {},
      { webOnly: true, detection: found },
    ],
    [
      'when the connector request fails',
      found,
      { files: [] },
      broken,
      { detection: found, grok: { files: [] }, grokError: expect.any(String) },
    ],
    [
      'when the detection request fails',
      broken,
      { files: [] },
      { available: true },
      {
        grok: { files: [] },
        connector: { available: true },
        importError: expect.any(String),
      },
    ],
  ])('detects what can be imported %s', async (_, detection, grok, connector, expected) => {
    const { method, store } = setUp();
    const answers = {
      getSetupDetection: detection,
      getGrokLook: grok,
      getGrokConnector: connector,
    };
    for (const [name, answer] of Object.entries(answers)) {
      // The error is thrown inside the call, so no rejected promise exists before `detectImports`
      // is there to handle it.
      method(name as keyof typeof answers).mockImplementation(async () => {
        if (answer instanceof EngineError) throw answer;
        return answer;
      });
    }
    await store.detectImports();
    // `expected` is spread last to override the defaults. Listing every field also proves that a
    // failed request leaves the others untouched and that loading ends in each case.
    expect(store.get()).toMatchObject({
      webOnly: false,
      detection: null,
      grok: null,
      connector: null,
      importError: null,
      grokError: null,
      importLoading: false,
      ...expected,
    });
  });

  it('refreshes the import list after a part was imported', async () => {
    const { method, store } = setUp();
    method('importGrokPart').mockResolvedValue({ ok: true });
    // Stands for the engine's state after the import. It can only reach the store if the action
    // detects again, since the test never calls `detectImports` itself.
    method('getGrokLook').mockResolvedValue({ files: [], bots: ['left'] });
    expect(await store.importGrokPart('history', 'b', 'left')).toEqual({ ok: true });
    expect(store.get().grok).toEqual({ files: [], bots: ['left'] });
  });
});

describe('creating a bot', () => {
  // Must match the key that `saveBotAppearance` writes to, as the tests read the device's storage
  // directly.
  const key = 'tolva-2a-bot-appearances-v1';

  it('saves the default appearance, and refreshes the bot list', async () => {
    // Removes what an earlier test may have saved, because the storage is shared while the stores
    // are not.
    deviceStorage.remove(key);
    const { engine, method, store } = setUp();
    method('createBot').mockResolvedValue('new');
    expect(await store.createBot({ name: 'Ada' })).toEqual({ id: 'new' });
    // The default family `gold` is sent as the color `yellow`, and the appearance itself is not
    // part of the request.
    expect(method('createBot')).toHaveBeenCalledWith({ name: 'Ada', color: 'yellow' });
    expect(readJson(deviceStorage, key)).toEqual({ new: { family: 'gold', variant: 0 } });
    expect(engine.refreshAll).toHaveBeenCalledOnce();
    expect(engine.setNotice).not.toHaveBeenCalled();
  });

  it('succeeds with a notice when the device cannot store the appearance', async () => {
    // Makes writing fail the way a browser with blocked storage does, by throwing from `setItem`.
    vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new Error('blocked');
    });
    const { engine, method, store } = setUp();
    method('createBot').mockResolvedValue('new');
    const appearance = { family: 'rose', variant: 2 };
    // The id is still returned: a lost appearance must not make a created bot look like a failure.
    expect(await store.createBot({ name: 'Ada', appearance })).toEqual({ id: 'new' });
    expect(method('createBot')).toHaveBeenCalledWith({ name: 'Ada', color: 'pink' });
    // The expected text is the English translation of the Russian source string in `createBot`.
    expect(engine.setNotice).toHaveBeenCalledWith(
      'Assistant created. Allow local storage to remember its exact Tolva shape.',
    );
  });

  it('changes nothing when the engine rejects the bot', async () => {
    deviceStorage.remove(key);
    const { engine, method, store } = setUp();
    method('createBot').mockRejectedValue(new EngineError('limit', 403));
    // The rejection leaves `createBot` before the appearance is saved and before the refresh,
    // which the two checks below confirm.
    await expect(store.createBot({ name: 'Ada' })).rejects.toThrow('limit');
    expect(readJson(deviceStorage, key)).toBeNull();
    expect(engine.refreshAll).not.toHaveBeenCalled();
  });
});

it('clears the settings data after signing out, also from late responses', async () => {
  const { method, store } = setUp();
  // Needed here because only a started store watches for a change of person and resets itself.
  store.start();
  method('getConfig').mockResolvedValue({ privacy: {} });
  await store.loadConfig();
  // This response is held back until after the sign-out, to cover a request that was sent for the
  // previous person.
  const late = pending();
  method('getMcpServers').mockReturnValue(late.promise);
  const load = store.loadMcpServers();

  window.dispatchEvent(new Event('tolva:signed-out'));
  late.resolve([{ id: 'secret-server' }]);
  await load;
  // The configuration was stored before the sign-out and the servers arrived after it; neither may
  // remain for the next person.
  expect(store.get()).toMatchObject({ config: null, mcpServers: [], mcpLoading: false });
  store.stop();
});
