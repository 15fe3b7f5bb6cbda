/*
 * Tests the whole helper settings page against a fake engine client, from the visible fields down
 * to the request that is sent. Each case calls show with a starting configuration, finds a card by
 * its heading, edits fields by label and presses a button. The assertions then look at the faked
 * patchConfig, putConfig or testMedia656 calls, or at the text on the page. The small helpers at
 * the top carry the waiting that React needs, so the cases can read as plain steps.
 */
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { normalizeConfig } from '../../engine/records/config';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { createSettingsStore } from '../../shell/stores/settingsStore';
import { fakeClient, fakeEngine } from '../../shell/stores/testing/fakes';
import { HelperSettings } from '../providers/AiModelsSettings';
import { helperKeySourceText, helperTimeoutMs } from './helperModes';

afterEach(cleanup);

/**
 * Renders the page with the given raw configuration and returns the fakes to check. By default the
 * media catalogue holds one blank image entry and one blank video entry; cases that depend on real
 * entries pass their own.
 */
async function show(config: object, catalogue = { images: [{}], videos: [{}] } as object) {
  const { api, method } = fakeClient();
  const engine = { ...fakeEngine({ bots: [], instances: [], sectionErrors: {} }).state, api };
  const settingsStore = createSettingsStore(engine as never, api);
  // Loading and both ways of saving answer with the starting configuration, normalized anew for
  // each call. A saved change is therefore not in the answer, so the cases check what was sent.
  const respond = async () => normalizeConfig(config);
  method('getConfig').mockImplementation(respond);
  const save = method('patchConfig').mockImplementation(respond);
  const put = method('putConfig').mockImplementation(respond);
  method('getVoices').mockResolvedValue([]);
  method('getMediaCatalog656').mockResolvedValue(catalogue);
  // Loading comes before rendering, so that the cards start with a configuration instead of their
  // loading state.
  await settingsStore.loadConfig();
  render(inWorkspace(<HelperSettings />, { engine: engine as never, settingsStore }));
  // Lets promises that are already resolved, such as the voices and the catalogue, reach the page
  // before a case touches it.
  await act(async () => {});
  return { method, save, put };
}

/**
 * Limits later queries to one card, because labels and button names such as "Model" and "Save"
 * occur more than once on the page. The heading must lie inside an element with the class
 * advanced-card.
 */
const card = (name: string) => {
  const found = screen.getByRole('heading', { name }).closest<HTMLElement>('.advanced-card');
  return within(found as HTMLElement);
};
type Card = ReturnType<typeof card>;
const type = (where: Card, label: string | RegExp, value: string) =>
  fireEvent.change(where.getByLabelText(label), { target: { value } });
/**
 * The index separates buttons of the same name within one card. The cast hides that an index past
 * the end gives undefined.
 */
const button = (where: Card, name: string, index = 0) =>
  where.getAllByRole<HTMLButtonElement>('button', { name })[index] as HTMLButtonElement;
/**
 * The async act waits for the updates that follow the click, so an assertion right after it sees
 * the result of the save.
 */
const press = (where: Card, name: string, index = 0) =>
  act(async () => fireEvent.click(button(where, name, index)));

it('saves a helper provider with all required fields, and keeps an automatic one', async () => {
  const decider = { enabled: true, configured: true, provider: 'workersai' };
  const { save } = await show({ decider });
  const runner = card('Fast models for internal decisions');
  const options = () =>
    [...runner.getByLabelText('Provider').querySelectorAll('option')].map((one) => one.text);
  expect(options()[0]).toBe('Automatically · Cloudflare Workers AI');
  expect(runner.queryByLabelText('New key')).toBeNull();
  await press(runner, 'Save helper');
  // In automatic mode the patch holds only the enabled flag; a provider here would pin the
  // service.
  expect(save).toHaveBeenLastCalledWith({ decider: { enabled: true } });

  type(runner, 'Provider', 'custom');
  expect(options()[0]).toBe('Off');
  type(runner, 'Gateway address', ' https://a.example/v1 ');
  expect(button(runner, 'Save helper').disabled).toBe(true);
  type(runner, 'Model', 'quick');
  type(runner, 'New key', 'k-1');
  await press(runner, 'Save helper');
  const customBaseUrl = 'https://a.example/v1';
  // The spaces typed around the address are gone, and the format is chat because the configuration
  // reports no other known one.
  const custom = { customBaseUrl, customModel: 'quick', customApi: 'chat', customKey: 'k-1' };
  expect(save).toHaveBeenLastCalledWith({
    decider: { provider: 'custom', enabled: true, ...custom },
  });
});

it.each([
  ['Fast models for internal decisions', 'Save helper', 0, 'Provider', 'openrouter'],
  ['Image generation model', 'Save selection', 0, 'Primary model', ''],
  ['Keys, fallback model and limits', 'Save', 0, 'Model', 'quick'],
  ['Keys, fallback model and limits', 'Save', 1, /^Images per reply/, '3'],
])('%s: %s (%i) shows "Saved" until a field changes', async (name, word, index, field, value) => {
  await show({});
  const part = card(name);
  expect(part.queryByText('Saved')).toBeNull();
  await press(part, word, index);
  expect(part.getByText('Saved')).toBeTruthy();
  type(part, field, value);
  expect(part.queryByText('Saved')).toBeNull();
});

it('connects Cloudflare only with a valid account ID', async () => {
  const { save } = await show({});
  const runner = card('Fast models for internal decisions');
  type(runner, 'New token', 't-1');
  // One ID is too short and the other contains a letter outside a–f, so each breaks a different
  // part of the pattern.
  for (const id of ['A'.repeat(31), 'g'.repeat(32)]) {
    type(runner, 'Account ID', id);
    expect(button(runner, 'Connect Cloudflare').disabled).toBe(true);
  }
  // Mixed case is accepted and sent as typed, without being lowercased.
  type(runner, 'Account ID', 'Ab'.repeat(16));
  await press(runner, 'Connect Cloudflare');
  expect(save).toHaveBeenCalledExactlyOnceWith({
    decider: { workersAiToken: 't-1', workersAiAccountId: 'Ab'.repeat(16) },
  });
});

it('saves the helper jobs and their timeouts', async () => {
  const { save } = await show({ decider: { timeouts: { roomRoutingMs: 700 } } });
  const jobs = card('What helpers do');
  fireEvent.click(jobs.getByLabelText(/^Pick effort/));
  // The typed 20 is raised to the minimum of 50 on saving.
  type(jobs, /^Effort pick/, '20');
  await press(jobs, 'Save');
  expect(save).toHaveBeenCalledExactlyOnceWith({
    decider: {
      jobs: { roomRouting: true, turnEffort: true },
      timeouts: { roomRoutingMs: 700, turnEffortMs: 50 },
    },
  });
  expect(['', ' ', '0', '99999', '99.5', 'x'].map(helperTimeoutMs)).toEqual([
    null,
    null,
    50,
    30_000,
    100,
    1000,
  ]);
  // A plan that includes the helper takes precedence over a key source, although both are set
  // here.
  const { decider } = normalizeConfig({ decider: { included: true, keySource: 'A' } }).parity656;
  expect(helperKeySourceText(decider, (text) => text)).toBe('Включено в тариф Tolva');
});

it('keeps unsaved input when another value of the form changes elsewhere, and saves both', async () => {
  const { save, method } = await show({ decider: { timeouts: { roomRoutingMs: 700 } } });
  const jobs = card('What helpers do');
  type(jobs, /^Effort pick/, '80');
  // Changes only what the next load returns; the page stays as it is until something reloads the
  // configuration.
  const change = (roomRoutingMs: number) =>
    method('getConfig').mockResolvedValue(
      normalizeConfig({ decider: { timeouts: { roomRoutingMs } } }),
    );
  change(900);
  // Focus makes the page load the configuration again: the untouched field moves to 900, and the
  // edited one keeps 80.
  await act(async () => void window.dispatchEvent(new Event('focus')));
  expect(jobs.getByDisplayValue('900')).toBeTruthy();
  expect(jobs.getByDisplayValue('80')).toBeTruthy();
  // Nothing reloads the page between this change and the click, so 950 in the patch shows that
  // saving itself reads the latest configuration.
  change(950);
  await press(jobs, 'Save');
  expect(save.mock.lastCall).toMatchObject([
    { decider: { timeouts: { roomRoutingMs: 950, turnEffortMs: 80 } } },
  ]);
});

const image = {
  provider: 'openai',
  providerName: 'OpenAI',
  model: 'gpt-image',
  label: 'GPT Image',
};

it('keeps a chosen image model that is no longer listed, and can reset it to automatic', async () => {
  // This model is missing from the catalogue below, which lists only the OpenAI one. It must still
  // appear, marked as current, or the select could not show the saved choice.
  const imageGen = { primary: { provider: 'old', model: 'm1' } };
  const { save } = await show({ imageGen }, { images: [image], videos: [] });
  const model = card('Image generation model');
  const list = model.getByLabelText<HTMLSelectElement>('Primary model');
  expect([...list.options].map(({ text }) => text)).toEqual([
    'Automatically',
    'old · m1 · current',
    'OpenAI · GPT Image',
  ]);
  await press(model, 'Save selection');
  expect(save).toHaveBeenLastCalledWith({ imageGen });
  // The empty value stands for the automatic entry. Saving it sends null for both the primary
  // model and the provider, which clears the old choice.
  type(model, 'Primary model', '');
  await press(model, 'Save selection');
  expect(save).toHaveBeenLastCalledWith({ imageGen: { primary: null, provider: null } });
});

it('saves image keys, limits and a custom server, and shows the result of a check', async () => {
  const imageGen = { openaiConfigured: true, customUrl: 'https://a.example', maxPerTurn: 3 };
  const { save, put, method } = await show({ imageGen }, { images: [image], videos: [] });
  const extras = card('Keys, fallback model and limits');
  expect(extras.getByText(/a separate image key/)).toBeTruthy();
  // Deleting a key goes through putConfig with an empty key, not through the patch that the other
  // fields use.
  await press(extras, 'Delete');
  expect(put).toHaveBeenLastCalledWith({ imageGen: { key: '' } });
  // Only the form of the address matters here: ftp is refused, while an empty address is allowed
  // and removes the custom server.
  type(extras, 'API address', 'ftp://a.example');
  expect(button(extras, 'Save').disabled).toBe(true);
  type(extras, 'API address', '');
  await press(extras, 'Save');
  expect(put).toHaveBeenLastCalledWith({ imageGen: { customUrl: '', customModel: '' } });

  type(extras, 'Fallback model', 'openai::gpt-image');
  // An empty count becomes 1, 11 is lowered to 10 and 2.6 is rounded to 3.
  for (const [typed, maxPerTurn] of [
    ['', 1],
    ['11', 10],
    ['2.6', 3],
  ] as const) {
    type(extras, /^Images per reply/, typed);
    // Index 1 is the second "Save" button of the card, which saves the limits; the first one saves
    // the server.
    await press(extras, 'Save', 1);
    expect(save.mock.lastCall).toMatchObject([{ imageGen: { maxPerTurn, complexity: 'medium' } }]);
  }
  const check = method('testMedia656');
  // With an empty message from the engine, the card has to show its own text.
  check.mockResolvedValueOnce({ ok: false, message: '' });
  await press(extras, 'Check');
  expect(extras.getByText("The check didn't pass.").getAttribute('role')).toBe('status');
});

it('saves the video model and its limits', async () => {
  const film = { ...image, model: 'veo', seconds: 8, usd: 1.2 };
  const { save, method } = await show({}, { images: [], videos: [film] });
  const video = card('Video generation');
  // Option values join the provider and the model with "::", and the patch below must hold them as
  // two separate fields.
  type(video, 'Video model', 'openai::veo');
  expect(video.getByText('8 s per clip · ≈ $1.2')).toBeTruthy();
  // An empty clip count is saved as 1, while the daily limit keeps its fraction.
  type(video, /^Clips/, '');
  type(video, /^Daily/, '12.5');
  await press(video, 'Save');
  const choice = { provider: 'openai', model: 'veo' };
  expect(save).toHaveBeenLastCalledWith({ videoGen: { ...choice, maxPerTurn: 1, dailyUsd: 12.5 } });
  method('testMedia656').mockResolvedValueOnce({ ok: true, message: '' });
  // The fake save answered with the starting configuration, which names no video model, so the
  // model is selected again before the check.
  type(video, 'Video model', 'openai::veo');
  await press(video, 'Check');
  expect(method('testMedia656')).toHaveBeenCalledWith('videos', choice);
  expect(video.getByRole('status').textContent).toBe('Video works.');
});
