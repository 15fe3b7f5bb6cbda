/*
 * Tests the automations screen and the routine editor against a fake engine, with no server.
 * Before each test setUp builds a new engine, and show renders an element in a workspace around
 * it; a test then changes state through engine.set and checks the page. Server answers come from
 * two shared mocks: the cron form saves through send590, the editor through request. Both are
 * reset before each test, so a queued answer cannot leak into the next one.
 */
import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { EngineError } from '../../engine/errors';
import { emitPageEvent } from '../../engine/pageEvents';
import type { Routine, RoutineRun, Session } from '../../engine/records/types';
import { createStore } from '../../engine/store';
import { makeBot } from '../../shell/engineState/testEngine';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import type { SettingsStore } from '../../shell/stores/types';
import { AutomationsScreen } from './AutomationsScreen';
import { RoutineEditorModal } from './editor/RoutineEditorModal';

/**
 * The line break in the prompt is deliberate: the list has to show it as a single space, while the
 * editor has to save it unchanged.
 */
const routine = (id: string, values: Partial<Routine> = {}): Routine => ({
  id,
  name: id,
  prompt: `Do\n ${id}`,
  botId: 'mira',
  enabled: true,
  schedule: { type: 'cron', expression: '0 9 * * 1', timeZone: 'UTC' },
  nextRunAt: null,
  updatedAt: 0,
  ...values,
});
/**
 * The id doubles as the scheduled time, so run('7') is later than run('6') unless a test overrides
 * scheduledFor.
 */
const run = (id: string, values: Partial<RoutineRun> = {}): RoutineRun => ({
  id,
  routineId: 'News',
  routineName: 'News',
  status: 'completed',
  scheduledFor: Number(id),
  ...values,
});

/**
 * These two live outside setUp so that a test can queue answers on them directly; setUp only hands
 * them to the engine as its api.
 */
const send590 = vi.fn();
const request = vi.fn();
let engine: ReturnType<typeof setUp>;

/**
 * Starts with one enabled routine and one paused routine with a blank prompt, both owned by the
 * same bot and already loaded.
 */
function setUp() {
  const fake = fakeEngine({
    bots: [makeBot('mira', { name: 'Mira' })],
    allBots: [makeBot('mira', { name: 'Mira' })],
    selection: null,
    routines: [routine('News'), routine('Old', { enabled: false, prompt: ' ' })],
    runs: [],
    instances: [],
    routineBusy: null,
    refreshing: false,
    sectionErrors: {},
    loadedSections: { routines: true },
  });
  const actions = {
    loadSection: vi.fn(async () => {}),
    runRoutine: vi.fn(),
    toggleRoutine: vi.fn(),
  };
  // The spies go onto the state that components receive as their engine, and are also returned, so
  // a test can check the very functions that the screen calls.
  Object.assign(fake.state, actions, { api: { send590, request } });
  return { ...fake, ...actions };
}

/**
 * Returns the settings store together with its loaders, so a test can set limits after rendering
 * and count the loads.
 */
function show(element = <AutomationsScreen onBack={() => {}} />) {
  const settings = createStore({ planUsage: null, caps: null });
  const loaders = { loadPlanUsage: vi.fn(), loadCaps: vi.fn() };
  const settingsStore = { ...settings, ...loaders } as unknown as SettingsStore;
  render(inWorkspace(element, { engine: engine.state, settingsStore }));
  return { ...settings, ...loaders };
}

beforeEach(() => {
  engine = setUp();
  // By default each request succeeds with an empty body. Tests put single answers in front of this
  // with the Once variants, or replace it.
  send590.mockReset().mockResolvedValue({ ok: true, status: 200, body: {} });
  request.mockReset();
});
afterEach(() => {
  cleanup();
  // Unsaved input would otherwise stay for the next test.
  emitPageEvent('tolva:signed-out', { reason: 'signed-out' });
});

/**
 * Gives null when the routine has no row, despite the cast; the test for a failed load relies on
 * that.
 */
const row = (id: string) => document.querySelector(`[data-routine578="${id}"]`) as HTMLElement;

it('shows the last run, the next run and the history of a routine', () => {
  show();
  expect(screen.getByText('1 active of 2')).toBeTruthy();
  expect(row('News').textContent).toContain('Do NewsLast run: none yet · Next run: not scheduled');
  // A prompt of blanks only is replaced by a general description, and a paused routine says so
  // instead of giving a next run.
  expect(row('Old').textContent).toContain('On a scheduleLast run: none yet · Next run: paused');
  const start = screen.getByRole('button', { name: 'Run Old now' }) as HTMLButtonElement;
  expect(start.disabled).toBe(true);

  const runs = [1, 2, 3, 4, 5, 6].map((id) => run(`${id}`));
  // The error is 510 characters long and holds a line break, to check both the cut and the joining
  // of lines.
  const long = `two\nlines ${'x'.repeat(500)}`;
  act(() => engine.set({ runs: [run('7', { status: 'failed', error: long }), ...runs] }));
  expect(within(row('News')).getByText('Failed')).toBeTruthy();
  fireEvent.click(within(row('News')).getByRole('button', { name: 'Show history' }));
  const entries = within(row('News')).getAllByRole('listitem');
  // Seven runs are in the state, but the history lists six.
  expect(entries).toHaveLength(6);
  const note = within(row('News')).getByTitle((title) => title.startsWith('two'));
  // The note is cut to 220 characters: the 10 of "two lines " and 210 of the 500 letters. It is
  // found by its title, which starts with the same word.
  expect(note.textContent).toBe(`two lines ${'x'.repeat(210)}`);

  fireEvent.click(screen.getByRole('switch', { name: 'Pause News' }));
  expect(engine.toggleRoutine).toHaveBeenCalledWith(routine('News'));
});

it('opens no form on a device that may only chat', async () => {
  const setNotice = vi.fn();
  Object.assign(engine.state, { setNotice });
  // The session has the client scope alone, which is what makes the device limited here.
  const session = { kind: 'session', scopes: ['client'] } as Session;
  act(() => engine.set({ session }));
  show();
  const buttons = screen.getAllByRole('button', { name: /^(Create routine|New|New entry)$/ });
  // One of the four is the button in the header, which is there because routines exist; the others
  // belong to the sections below the list.
  expect(buttons).toHaveLength(4);
  for (const button of buttons) fireEvent.click(button);
  await waitFor(() => expect(setNotice).toHaveBeenCalledTimes(4));
  expect(setNotice).toHaveBeenCalledWith(expect.stringContaining('full rights'));
  // The buttons are still in the page, so no form has taken the place of any of them.
  expect(buttons.every(({ isConnected }) => isConnected)).toBe(true);
});

// In both cases the routine list is empty without being loaded, and an empty list must not be
// presented as a count of zero.
it.each([
  ['are loading', {}],
  ['could not be loaded', { routines: 'Gone' }],
])('counts nothing while the routines %s', (_, sectionErrors) => {
  // These requests never settle, so no late answer can bring a number into the headings.
  send590.mockReturnValue(new Promise(() => {}));
  act(() => engine.set({ routines: [], loadedSections: {}, sectionErrors }));
  show();
  // The counts stand next to the headings rather than inside them, hence the text of the parent.
  const headings = screen.getAllByRole('heading').map(({ parentElement }) => parentElement);
  expect(headings.map((one) => one?.textContent).join()).not.toMatch(/\d/);
  expect(screen.queryByText('No automations yet')).toBeNull();
  // The list is still empty; only the loaded flag changes, and now zero is a real result.
  act(() => engine.set({ loadedSections: { routines: true }, sectionErrors: {} }));
  expect(screen.getByText('0 active of 0')).toBeTruthy();
  expect(screen.getByText('No automations yet')).toBeTruthy();
});

// The routine itself stays enabled. The hidden bot alone makes it inactive, turns its switch off
// and locks it.
it('shows the routines of an archived bot as paused', () => {
  const mira = makeBot('mira', { name: 'Mira', hidden: true });
  act(() => engine.set({ allBots: [mira], routines: [routine('News', { nextRunAt: null })] }));
  show();
  expect(screen.getByText('0 active of 1')).toBeTruthy();
  expect(document.querySelector('[data-group578] h3')?.textContent).toBe('Mira · 1 Archived');
  expect(row('News').textContent).toContain('Next run: when the bot is back from the archive');
  const toggle = screen.getByRole<HTMLButtonElement>('switch');
  expect([toggle.getAttribute('aria-checked'), toggle.disabled]).toEqual(['false', true]);
});

it('the editor shows whether the routine will run', () => {
  // Fakes only the date, so the timers that rendering and waiting may need keep running. Month 11
  // is December.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 24) });
  const schedule = { type: 'weekly', time: '09:00', weekdays: [6] };
  const news = routine('News', { schedule });
  act(() => engine.set({ routines: [news] }));
  show();
  expect(row('News').textContent).toContain('Days: Sat · 09:00');
  // Removes the list first, so that its texts cannot satisfy the queries meant for the editor.
  cleanup();
  show(<RoutineEditorModal routine={news} botId="mira" onClose={() => {}} onSaved={() => {}} />);
  expect(screen.getByText('Next run: Automatically')).toBeTruthy();
  fireEvent.click(screen.getByRole('radio', { name: 'Once' }));
  const choose = (value: string) =>
    fireEvent.change(screen.getByLabelText('Date and time'), { target: { value } });
  // Three days after the faked date, so a single run is still possible; the next choice, 1
  // December, is already past and leaves nothing scheduled.
  choose('2026-12-27T09:00');
  expect(screen.getByText(/^Next run: .*27.*09:00/)).toBeTruthy();
  choose('2026-12-01T09:00');
  expect(screen.getByText('Next run: not scheduled')).toBeTruthy();
  vi.useRealTimers();
});

it('shows reached limits, and keeps the other sections when routines fail to load', () => {
  const settings = show();
  // A reset time of 0 is long past, which selects the wording about a reset time that has passed.
  const cap = { id: 'c', scope: 'bot', botId: 'mira', reached: true, resetsAt: 0 };
  act(() => settings.set({ caps: { caps: [cap] } as never }));
  expect(screen.getByText(/^Spending limit Mira: reached · Reset time has passed/)).toBeTruthy();
  fireEvent.click(screen.getByRole('button', { name: 'Update' }));
  // The first call comes from opening the screen and the second from the button, which alone asks
  // for fresh usage.
  expect(settings.loadPlanUsage.mock.calls).toEqual([[false], [true]]);

  act(() => engine.set({ sectionErrors: { routines: 'Gone' } }));
  expect(screen.getByText('Gone')).toBeTruthy();
  expect(row('News')).toBeNull();
  // The same routine keeps its row in the cron section, because that section stands outside the
  // panel that the error replaces.
  expect(document.querySelector('[data-auto590-cron-row="News"]')).toBeTruthy();
});

it('keeps a cron form that could not be saved, and saves the latest state of its switch', async () => {
  show();
  fireEvent.click(document.querySelector('[data-auto590-cron-edit="Old"]') as HTMLElement);
  const form = document.querySelector('[data-auto590-cron-form]') as HTMLElement;
  const save = within(form).getByRole('button', { name: 'Save' }) as HTMLButtonElement;
  // Save is locked while the prompt of this routine is blank and nothing has been typed.
  expect(save.disabled).toBe(true);
  fireEvent.change(within(form).getByLabelText('Instructions for the bot'), {
    target: { value: 'Read' },
  });
  const expression = within(form).getByLabelText('Cron (5 fields)');
  fireEvent.change(expression, { target: { value: '0  8 * *' } });
  expect(within(form).getByText(/^Needs 5 fields/)).toBeTruthy();
  // Extra spaces between fields are accepted, and the request checked at the end holds them
  // reduced to single ones.
  fireEvent.change(expression, { target: { value: '0  8 * *  1-5' } });

  // Two kinds of failure follow: a rejected request, and then an answer that arrives with ok set
  // to false. The form has to stay open with its input after both.
  send590.mockRejectedValueOnce(new EngineError('Offline', 0, 'offline_mode', true));
  fireEvent.click(save);
  expect((await within(form).findByRole('alert')).textContent).toBe('No connection to Tolva.');
  send590.mockResolvedValueOnce({ ok: false, status: 403, body: { error: 'Not yours' } });
  fireEvent.click(save);
  // Waits for the text and not just for an alert, since the alert of the first failure may still
  // be on the page.
  await waitFor(() =>
    expect(within(form).getByRole('alert').textContent).toBe('No access: Not yours'),
  );
  // Somebody switches the routine on while the form is open. The save must send this new value
  // with the typed prompt, and not the paused state from when the form was opened.
  act(() => engine.set({ routines: [routine('Old', { enabled: true, prompt: ' ' })] }));
  send590.mockResolvedValueOnce({ ok: true, status: 200, body: {} });
  fireEvent.click(save);
  await waitFor(() => expect(document.querySelector('[data-auto590-cron-form]')).toBeNull());
  // Takes the last call, because the failed saves are recorded before it.
  const [path, init] = send590.mock.calls.at(-1) ?? [];
  expect([path, init.method, JSON.parse(init.body)]).toEqual([
    '/api/routines/Old',
    'PATCH',
    {
      name: 'Old',
      prompt: 'Read',
      enabled: true,
      schedule: { type: 'cron', expression: '0 8 * * 1-5', timeZone: 'UTC' },
    },
  ]);
});

it.each([
  ['adds a schedule', '[data-auto590-cron-new]'],
  ['edits a schedule', '[data-auto590-cron-edit="Old"]'],
])('moves the focus into the cron form and back to the button that %s', (_, opener) => {
  show();
  // A simulated click does not move the focus as a real one does, so the button is focused first;
  // otherwise there would be nothing to return to.
  const press = (selector: string) => {
    const button = document.querySelector<HTMLElement>(selector);
    button?.focus();
    fireEvent.click(button as HTMLElement);
  };
  press(opener);
  expect(document.activeElement?.matches('[data-auto590-cron-name]')).toBe(true);
  press('[data-auto590-cron-form] footer button:last-child');
  // Compares by selector, so a button that was rendered anew in the meantime also counts.
  expect(document.activeElement?.matches(opener)).toBe(true);
});

it('edits a routine with an unsupported schedule, and keeps the input after an error', async () => {
  const window = { start: '09:00', end: '18:00' };
  // The editor has no choice for an interval with a time window. It describes the schedule in a
  // note and hides the schedule options.
  const schedule = { type: 'interval', everyMinutes: 60, window };
  const onSaved = vi.fn();
  const news = routine('News', { schedule });
  engine.set({ routines: [news] });
  show(<RoutineEditorModal routine={news} botId="mira" onClose={() => {}} onSaved={onSaved} />);
  expect(screen.getByRole('note').textContent).toContain('Every 1 h · 09:00–18:00');
  expect(screen.queryByRole('radiogroup')).toBeNull();
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: 'Later' } });

  // An answer of null counts as a failed save, even though the request itself did not reject.
  request.mockResolvedValueOnce(null);
  fireEvent.click(screen.getByRole('button', { name: 'Save routine' }));
  expect(await screen.findByRole('alert')).toBeTruthy();
  expect((screen.getByLabelText('Name') as HTMLInputElement).value).toBe('Later');
  expect(onSaved).not.toHaveBeenCalled();

  request.mockResolvedValueOnce(routine('News'));
  fireEvent.click(screen.getByRole('button', { name: 'Save routine' }));
  await waitFor(() => expect(onSaved).toHaveBeenCalled());
  // Checks the second request, the one that succeeded. It carries no schedule, so the editor does
  // not overwrite a schedule that it cannot show.
  expect(JSON.parse(request.mock.calls[1]?.[1].body)).toEqual({
    name: 'Later',
    prompt: 'Do\n News',
    botId: 'mira',
    enabled: true,
  });
  expect(engine.setNotice).toHaveBeenCalledWith('Routine updated');
});
