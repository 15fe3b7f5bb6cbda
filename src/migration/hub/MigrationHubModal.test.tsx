/*
 * Drives the import window through its buttons, switches, file inputs and drops, and checks what
 * the user sees and what the session receives. The modules that read an export and talk to the
 * engine are mocked, so a test decides through openImport which fake session the window gets. Most
 * tests follow the same path: open() renders the window, choose() or a drop supplies a file,
 * press() moves on, and step() reads the current step from the page. Set up a session's data and
 * mocked results before the action that uses them, because the window reads them during that
 * action.
 */
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import {
  describeCoverage,
  describeNotExported,
  withSkippedItems,
} from '../../engine/migration/coverage';
import { createImportContents } from '../../engine/migration/importContents';
import { ImportError } from '../../engine/migration/openZip';
import { emitPageEvent } from '../../engine/pageEvents';
import { createStore } from '../../engine/store';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine, pending } from '../../shell/stores/testing/fakes';
import type { SettingsStore } from '../../shell/stores/types';
import { getCloudTarget, listImports } from '../service/migrationRequests';
import { openImport } from '../service/openImport';
import type { ImportSession } from '../service/types';
import { MigrationHubLauncher } from './MigrationHubLauncher';
import { MigrationHubModal } from './MigrationHubModal';
import { agent, card, fakeSession, noSecrets } from './testing/fakeSession';

// Vitest moves vi.mock calls above the imports, so the window and this file share the same mocked
// functions. openImport has no result of its own: a test that reads an export has to supply one.
vi.mock('../service/openImport', () => ({ openImport: vi.fn() }));
vi.mock('../service/migrationRequests', () => ({
  listImports: vi.fn(async () => []),
  getCloudTarget: vi.fn(async () => ({ account_id: 'account-1', workspace_label: 'Home' })),
  postTeamGraph: vi.fn(async () => null),
}));

// Clears stored data and removes the openImport result that the previous test set. The other
// mocked requests are not reset here, so a resolved value given to listImports is not undone by
// this hook.
beforeEach(() => {
  window.localStorage.clear();
  vi.mocked(openImport).mockReset();
});
// Unmounts the window after each test. Otherwise the queries over the whole document could find
// elements of an earlier test.
afterEach(cleanup);

/**
 * The async act waits for promises that the click starts and applies the state updates that
 * follow, so a test can check the result on its next line.
 */
const press = async (name: string | RegExp) =>
  act(async () => fireEvent.click(screen.getByRole('button', { name })));
/**
 * Returns undefined when no step is on the page, for example while the cloud transfer replaces the
 * steps.
 */
const step = () => document.querySelector<HTMLElement>('[data-seq82-step]')?.dataset.seq82Step;
const file = new File(['zip'], 'export.zip');
/**
 * Works for each file input with a label, both the first choice and the later "Add from a fresh
 * ZIP".
 */
const choose = (label: string) =>
  act(async () => fireEvent.change(screen.getByLabelText(label), { target: { files: [file] } }));

/**
 * Renders the window with a platform already set, so it starts at the source step. Pass false as
 * the second argument to start at the platform choice. Without a session, openImport keeps the
 * behavior that the test gave it.
 */
function open(session?: ImportSession, isPlatformKnown = true) {
  const settingsStore = {
    ...createStore({ mcpServers: [] }),
    loadMcpServers: vi.fn(async () => []),
    importTeam: vi.fn(),
  } as unknown as SettingsStore;
  if (session) vi.mocked(openImport).mockResolvedValue(session);
  const engine = fakeEngine({ bots: [], cloudSession: null });
  const hub = (
    <MigrationHubModal
      initialPlatform={isPlatformKnown ? 'claude_duet' : undefined}
      onClose={() => {}}
    />
  );
  return render(inWorkspace(hub, { settingsStore, engine: engine.state }));
}

// Note b starts on and is switched off, while the known note starts off and is switched on. So the
// disabled set must hold just "ada b".
it('imports only the enabled notes, also on a retry after a failure', async () => {
  const session = fakeSession([
    agent('Ada', [card('a'), card('b'), card('known', { enabled: false })]),
  ]);
  // Only the first commit fails. The second press uses the fake session's normal result and
  // reaches the last step.
  vi.mocked(session.commit).mockRejectedValueOnce(new ImportError('Sign in again.'));
  const { unmount } = open(session);
  await choose('Choose file');
  expect(step()).toBe('review');
  fireEvent.click(screen.getByRole('switch', { name: 'Keep «Note b»' }));
  fireEvent.click(screen.getByRole('switch', { name: 'Keep «Note known»' }));
  await press('Bring over Ada');
  expect([step(), screen.getByRole('alert').textContent]).toEqual(['review', 'Sign in again.']);
  await press('Bring over Ada');
  expect(step()).toBe('done');
  // Copies each disabled set into an array, so both attempts can be compared at once. Equal
  // entries prove that the failure did not lose the user's switches.
  const sent = vi.mocked(session.commit).mock.calls.map(([disabled]) => [...disabled]);
  expect(sent).toEqual([['ada b'], ['ada b']]);
  // The session must outlive the import, because the result step can still send its agents to the
  // cloud. It is closed when the window unmounts.
  expect(session.close).not.toHaveBeenCalled();
  unmount();
  expect(session.close).toHaveBeenCalled();
});

// Both agents have a card with the id a. The switch keys therefore need the agent id as well, or
// one click would change both notes.
it('switches a memory of two agents separately', async () => {
  const session = fakeSession([agent('Ada', [card('a')]), agent('Ben', [card('a')])]);
  open(session);
  await choose('Choose file');
  const [first, second] = screen.getAllByRole('switch', { name: 'Keep «Note a»' });
  fireEvent.click(second as HTMLElement);
  expect([first, second].map((one) => one?.getAttribute('aria-checked'))).toEqual([
    'true',
    'false',
  ]);
  expect(screen.getByText('1 of 2 on')).toBeTruthy();
  await press('Bring over Ada, Ben');
  expect([...(vi.mocked(session.commit).mock.calls[0]?.[0] ?? [])]).toEqual(['ben a']);
});

// The drop happens on a platform tile and bubbles up to the drop zone around the picker. With no
// platform chosen, the export is read as custom_other.
it('accepts a dropped export before a platform is chosen', async () => {
  open(fakeSession([agent('Ada', [])]), false);
  const dataTransfer = { types: ['Files'], items: [], files: [file] };
  await act(async () => fireEvent.drop(screen.getByText('Muse / Spark'), { dataTransfer }));
  expect(step()).toBe('review');
  const source = expect.objectContaining({ file, platform: 'custom_other' });
  expect(openImport).toHaveBeenCalledWith(source);
});

// A drop can announce files and still contain none, so the empty list must lead to a message and
// not to an attempt to read.
it('shows an error when something other than a file is dropped', async () => {
  open();
  const dataTransfer = { types: ['Files'], items: [], files: [] };
  fireEvent.drop(screen.getByText('Drop the Claude export here'), { dataTransfer });
  expect(screen.getByRole('alert').textContent).toBe('Choose a file or paste the text first.');
  expect(openImport).not.toHaveBeenCalled();
});

// The promise stays pending, which keeps the window in the reading state. The test takes the
// signal and the progress callback from the openImport call and uses them as the real reader
// would.
it('cancels reading an export when the dialog closes', async () => {
  vi.mocked(openImport).mockReturnValue(pending<ImportSession>().promise);
  const { unmount } = open();
  await choose('Choose file');
  const { signal, onProgress } = vi.mocked(openImport).mock.calls[0]?.[0] ?? {};
  act(() => onProgress?.(12_000));
  expect(screen.getByText('Messages read: 12,000')).toBeTruthy();
  expect(signal?.aborted).toBe(false);
  unmount();
  expect(signal?.aborted).toBe(true);
});

// Going back from the review to the source keeps the text, and so does the step to the platform
// choice until another platform is picked. Picking Muse after ChatGPT empties the field.
it('keeps pasted text on the way back, but clears it for another platform', async () => {
  open(fakeSession([agent('Ada')]));
  await press('Back');
  await press(/^ChatGPT/);
  const field = () => screen.getByRole<HTMLTextAreaElement>('textbox');
  fireEvent.change(field(), { target: { value: 'Here you are: {}' } });
  await press('Check');
  await press('Back');
  expect(field().value).toBe('Here you are: {}');
  await press('Back');
  await press(/^Muse/);
  expect(field().value).toBe('');
});

// Ada shows 40 of 95 notes and Ben shows 1, which makes 41 switches. The next page brings Ada to
// 80 with 15 left, and the last one shows all 96. Three of Ada's notes are explicit and Ben's is
// the fourth, hence "4 of 96".
it('shows long memories in parts, and "Only clear facts" applies to all notes', async () => {
  const many = Array.from({ length: 95 }, (_, index) =>
    card(`${index}`, { confidence: index < 3 ? 'explicit' : 'extracted' }),
  );
  open(fakeSession([agent('Ada', many), agent('Ben', [card('ben')])]));
  await choose('Choose file');
  const shown = () => screen.getAllByRole('switch').length;
  expect([shown(), screen.getByText('Ada · 95 notes')]).toEqual([41, expect.anything()]);
  await press('Show 55 more');
  await press('Show 15 more');
  expect([shown(), screen.queryByRole('button', { name: /more/ })]).toEqual([96, null]);
  await press('Only clear facts');
  expect(screen.getByText('4 of 96 on')).toBeTruthy();
});

// The result names a bot for Cleo only, so Ada and Ben are listed as not created. The list starts
// with the lost messages, then the agents, then the categories.
it('lists the data that the engine could not import', async () => {
  const session = fakeSession([agent('Ada'), agent('Ben'), agent('Cleo')]);
  vi.mocked(session.commit).mockResolvedValue({
    bots: [{ id: '1', name: 'Cleo' }],
    passport_saved: 0,
    passport_skipped: 0,
    archive: { added: 9, updated: 0, unchanged: 0, total_in_archive: 9 },
    redaction_report: noSecrets,
    via: 'browser',
  });
  session.document.coverage.categories.memory = withSkippedItems(
    describeCoverage('complete', 200),
    60,
  );
  open(session);
  await choose('Choose file');
  await press('Bring over 3');
  const left = screen.getByText('What did not come over').parentElement as HTMLElement;
  expect(
    within(left)
      .getAllByRole('listitem')
      .map((one) => one.textContent),
  ).toEqual([
    expect.stringContaining('The chat history was not brought over (9 messages)'),
    expect.stringContaining('Not created: Ada, Ben.'),
    'Memory: 60 more did not fit. They are still in the export file.',
  ]);
  expect(screen.queryByText(/Messages in the archive/)).toBeNull();
});

// Memory and routines share one hint, so it must appear once. With the teams hint, that leaves two
// second steps, and connections has no hint to add.
it('names a step once that completes several categories', async () => {
  const session = fakeSession([agent('Ada')]);
  session.document.coverage.missing_reasons = [
    describeNotExported('memory', 'mig.hint_chatgpt_memory'),
    describeNotExported('routines', 'mig.hint_chatgpt_memory'),
    describeNotExported('teams', 'mig.hint_team_missing'),
    describeNotExported('connections'),
  ];
  open(session);
  await choose('Choose file');
  expect(screen.getAllByText(/in a second step/).map(({ textContent }) => textContent)).toEqual([
    expect.stringContaining('copy the one-click prompt'),
    expect.stringContaining('choose for each one'),
  ]);
});

// A count of zero gets no text: memory shows just what was received before, and files, with
// nothing stored or known, get no row. The switched-off note is reported with the saved notes, so
// the list of missing data has three entries.
it('reports what the engine has stored, not what the export contains', async () => {
  const skills = ['a', 'b', 'c'].map((name) => ({ name, description: '', instructions: name }));
  const session = fakeSession([agent('Ada', [card('a'), card('b')], { skills })]);
  const contents = createImportContents();
  contents.memories = { stored: 0, known: 1, left: { switched_off: 1 } };
  contents.documents = { stored: 1, known: 1, left: { kept: 1 }, shortened: ['plan.md'] };
  contents.chats = { stored: 1200, known: 0, left: {} };
  contents.files = { stored: 0, known: 0, left: { name_only: 2 } };
  // The inner commit call runs first and returns the fake's normal result. That result is then the
  // base for the replaced fields.
  vi.mocked(session.commit).mockResolvedValue({
    ...(await session.commit(new Set(), vi.fn())),
    ...{ passport_saved: 0, passport_skipped: 2, contents: [contents] },
  });
  open(session);
  await choose('Choose file');
  await press('Bring over Ada');
  const counts = [...document.querySelectorAll('.seq82-contents > div')];
  expect(counts.map((one) => [...one.children].map(({ textContent }) => textContent))).toEqual([
    ['Memory', '1 received before'],
    ['Documents', '1 new', '1 received before'],
    ['Chats', '1,200 new'],
  ]);
  const left = screen.getByText('What did not come over').parentElement as HTMLElement;
  expect(within(left).getAllByRole('listitem')).toHaveLength(3);
  for (const text of [
    'Memory notes saved: 0 · switched off: 1',
    'Documents (1): changed or deleted here, so they stay that way.',
    'Documents (1): too long, so only the beginning is here: plan.md',
    'Files (2): the export has only their names.',
    'Documents and skills that came switched off: 1',
    '1200 chats in the archive · 1 memory note',
    'No secret keys found',
  ]) {
    expect(screen.getByText(text)).toBeTruthy();
  }
});

// Unticking the starting memory leaves nothing selected, so Next is disabled until the chat is
// ticked. The null answer from sendCloud stands for an engine that does not accept the agent.
it('sends only the selected data to the cloud', async () => {
  const chat = { source_thread_id: 't', title: 'Whales', message_count: 2 };
  const session = fakeSession([agent('Ada', [card('a')], { archive_threads: [chat] })]);
  vi.mocked(session.sendCloud).mockResolvedValueOnce(null);
  open(session);
  await choose('Choose file');
  await press('Bring over Ada');
  await press('Send to Tolva Cloud');
  const next = () => screen.getByRole<HTMLButtonElement>('button', { name: /^Next/ });
  fireEvent.click(screen.getByRole('checkbox', { name: /Starting memory/ }));
  expect(next().disabled).toBe(true);
  fireEvent.click(screen.getByRole('checkbox', { name: /Whales/ }));
  await press(/^Next/);
  await press('Send to the cloud');
  const [agentId, choice] = vi.mocked(session.sendCloud).mock.calls[0] ?? [];
  expect(agentId).toBe('ada');
  expect(choice).toMatchObject({ includePassport: false, threadIds: new Set(['t']) });
  // The engine cannot copy agents to the cloud, so nothing is sent.
  expect(screen.getByText(/doesn't accept moved agents yet/)).toBeTruthy();
  expect(next().disabled).toBe(true);
  expect(vi.mocked(getCloudTarget)).toHaveBeenCalledOnce();
});

// The record has the same platform and agent id as the export, so the window can find the import
// to continue. Of the newer notes a, b and c, b stays off, which leaves 2 on.
it('continues with a newer export and keeps disabled notes disabled', async () => {
  const earlier = fakeSession([agent('Ada', [card('a'), card('b')])]);
  const newer = fakeSession([agent('Ada', [card('a'), card('b'), card('c')])]);
  const record = { platform: 'claude_duet', source_agent_id: 'ada', record_id: 'r' } as never;
  vi.mocked(listImports).mockResolvedValue([record]);
  open(earlier);
  await choose('Choose file');
  fireEvent.click(screen.getByRole('switch', { name: 'Keep «Note b»' }));
  await press('Bring over Ada');
  await press('Send to Tolva Cloud');
  // Replaced only now, so the first file opens the earlier session and the second file opens the
  // newer one.
  vi.mocked(openImport).mockResolvedValue(newer);
  await choose('Add from a fresh ZIP');
  expect(newer.sync).toHaveBeenCalledWith(record);
  expect(screen.getByText('2 memory notes you kept on')).toBeTruthy();
  expect(earlier.close).toHaveBeenCalled();
  expect(newer.close).not.toHaveBeenCalled();
});

// The second event arrives while the window is open and is ignored, so the source step stays.
// After Escape the next event counts again, and its unknown platform leads to the platform choice.
it('keeps its current step when it is opened again', async () => {
  render(inWorkspace(<MigrationHubLauncher />, { engine: fakeEngine({ bots: [] }).state }));
  act(() => emitPageEvent('tolva:migration-hub', { platform: 'chatgpt_dots' }));
  expect(await screen.findByText(/^ChatGPT \/ Dots ·/)).toBeTruthy();
  act(() => emitPageEvent('tolva:migration-hub'));
  expect(step()).toBe('source');
  fireEvent.keyDown(window, { key: 'Escape' });
  act(() => emitPageEvent('tolva:migration-hub', { platform: 'nobody' }));
  expect(step()).toBe('pick');
});
