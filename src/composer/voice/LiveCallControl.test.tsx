/*
 * Tests the call button with the real call store and settings store, on top of a fake engine and a
 * fake client. Each test renders the control in a workspace, sets what the client answers, and
 * then checks the page, the call store or the recorded requests. The order of the `getConfig`
 * answers matters, because the button and the settings each load the configuration.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { onPageEvent } from '../../engine/pageEvents';
import { normalizeConfig } from '../../engine/records/config';
import { makeBot } from '../../shell/engineState/testEngine';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { createSettingsStore } from '../../shell/stores/settingsStore';
import { fakeClient, fakeEngine, pending } from '../../shell/stores/testing/fakes';
import { getCallStore } from './callStore';
import { LiveCallControl } from './LiveCallControl';

afterEach(cleanup);

it('uses a newly saved voice service for calls at once', async () => {
  const { api, method } = fakeClient();
  const before = normalizeConfig({ tts: { provider: 'system' } });
  const surfaceStatus = { config: before } as never;
  const engine = { ...fakeEngine({ surfaceStatus }).state, api } as never;
  const settingsStore = createSettingsStore(engine, api);
  render(inWorkspace(<LiveCallControl />, { engine, settingsStore }));
  // `toBe` compares identity: on mount the control has handed the object from the engine status to
  // the call store.
  expect(getCallStore(engine).get().config).toBe(before);
  method('getConfig').mockResolvedValue(normalizeConfig({ tts: { provider: 'fish' } }));
  // The engine status still holds the old configuration, so `fish` can reach the call store only
  // through the settings store. `act` lets the effect that passes it on run before the check.
  await act(() => settingsStore.loadConfig());
  expect(getCallStore(engine).get().config?.tts.provider).toBe('fish');
});

it('opens the call settings instead of starting a call when no service is set up', async () => {
  const { api, method } = fakeClient();
  const load = method('getConfig').mockResolvedValue(normalizeConfig({}));
  method('getLiveCall').mockResolvedValue(null);
  // Recorded only to prove at the end that none of the three clicks on the call button started a
  // session.
  const start = method('startLiveSession');
  const bot = makeBot('ada');
  const selection = { botId: 'ada', threadId: bot.threadId };
  const { state } = fakeEngine({
    authPhase: 'connected',
    bots: [bot],
    selectedBot: bot,
    selection,
  });
  const engine = { ...state, api } as never;
  const settingsStore = createSettingsStore(engine, api);
  render(inWorkspace(<LiveCallControl />, { engine, settingsStore }));
  const openSettings = async () => {
    // Counts the loads of each opening separately. Without this, the second opening would bring
    // the count to 4, and the wait for exactly 2 would fail.
    load.mockClear();
    fireEvent.click(screen.getByRole('button', { name: 'Start a live voice call' }));
    const label = 'API key for calls';
    const field = await screen.findByLabelText<HTMLInputElement>(label, { exact: false });
    // The button loads the configuration, and so do the settings before anybody can type.
    await vi.waitFor(() => expect(load).toHaveBeenCalledTimes(2));
    return field;
  };
  const opened = vi.fn();
  const stop = onPageEvent('tolva:open-settings', opened);
  const getService = () => screen.getByRole<HTMLSelectElement>('combobox', { name: 'Service' });
  fireEvent.change(await openSettings(), { target: { value: 'key-typed' } });
  fireEvent.change(getService(), { target: { value: 'gemini' } });
  fireEvent.click(screen.getByText('Close'));
  // A key that is not saved survives closing the settings, together with its service.
  expect((await openSettings()).value).toBe('key-typed');
  expect(getService().value).toBe('gemini');
  // This way out leads to the voice tab and closes the call settings. Unlike "Close", it also
  // drops the typed key, which the third opening shows with an empty field.
  fireEvent.click(await screen.findByText('Set up voice'));
  expect(opened.mock.calls[0]?.[0]).toEqual({ tab: 'voice' });
  expect(screen.queryByText('Set up voice')).toBeNull();
  expect((await openSettings()).value).toBe('');
  expect(start).not.toHaveBeenCalled();
  stop();
});

it('offers to set up a service only after the settings have loaded', async () => {
  const { api, method } = fakeClient();
  const unready = normalizeConfig({});
  const load = pending<typeof unready>();
  // The first answer makes the button open the settings. Later loads share one promise, which
  // stays open until the test resolves it.
  method('getConfig').mockResolvedValueOnce(unready).mockReturnValue(load.promise);
  method('getLiveCall').mockResolvedValue(null);
  const bot = makeBot('ada');
  const selection = { botId: 'ada', threadId: bot.threadId };
  const { state } = fakeEngine({ authPhase: 'connected', selectedBot: bot, selection });
  const engine = { ...state, api } as never;
  const settingsStore = createSettingsStore(engine, api);
  render(inWorkspace(<LiveCallControl />, { engine, settingsStore }));
  const earlyOffers: unknown[] = [];
  // Collects the offer even if it appears only for a moment, which a single query afterwards would
  // miss.
  const observer = new MutationObserver(() =>
    earlyOffers.push(...screen.queryAllByText('Set up voice')),
  );
  observer.observe(document.body, { childList: true, subtree: true });
  fireEvent.click(screen.getByRole('button', { name: 'Start a live voice call' }));
  await screen.findByLabelText('API key for calls', { exact: false });
  // Stops before the load is resolved, because the offer is expected from then on and must not
  // count as early.
  observer.disconnect();
  load.resolve(unready);
  await screen.findByText('Set up voice');
  expect(earlyOffers).toEqual([]);
});

it('saves only what was changed in the call settings', async () => {
  const { api, method } = fakeClient();
  const idle = (idleMinutes: number) => normalizeConfig({ live: { idleMinutes } });
  method('getConfig').mockResolvedValue(idle(5));
  method('getLiveCall').mockResolvedValue(null);
  const save = method('patchLiveSettings');
  const bot = makeBot('ada');
  const selection = { botId: 'ada', threadId: bot.threadId };
  const { state } = fakeEngine({
    authPhase: 'connected',
    bots: [bot],
    selectedBot: bot,
    selection,
  });
  const engine = { ...state, api } as never;
  const settingsStore = createSettingsStore(engine, api);
  render(inWorkspace(<LiveCallControl />, { engine, settingsStore }));
  fireEvent.click(screen.getByRole('button', { name: 'Start a live voice call' }));
  const voice = await screen.findByRole('combobox', { name: 'Default voice' });
  fireEvent.change(voice, { target: { value: 'cedar' } });
  // The configuration changes from 5 to 10 idle minutes while the form is open. The user has
  // touched only the voice, so the save must send the current 10 and not the 5 that the form was
  // opened with.
  method('getConfig').mockResolvedValue(idle(10));
  await act(async () => void fireEvent.click(screen.getByText('Save settings')));
  // `lastCall` is the list of arguments, hence the array around the object. `toMatchObject` allows
  // further fields in the request.
  expect(save.mock.lastCall).toMatchObject([{ voice: 'cedar', idleMinutes: 10 }]);
});
