/*
 * Renders the whole dialog for one view name against fake stores and checks what a user sees and
 * can click. The show helper builds the stores and returns the parts that a test wants to inspect.
 * The components pass Russian texts to t, but the tests look for the English ones. Most tests wait
 * in an empty async act, which lets the load started on opening settle before they check the
 * screen.
 */
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import * as saving from '../../content/saveFile';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import { EngineError } from '../../engine/errors';
import { createStore } from '../../engine/store';
import { makeBot } from '../../shell/engineState/testEngine';
import type { EngineState } from '../../shell/engineState/types';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine, pending } from '../../shell/stores/testing/fakes';
import type { SettingsStore, WorkspaceStore, WorkspaceValues } from '../../shell/stores/types';
import { ProfileToolsModal } from './ProfileToolsModal';

afterEach(cleanup);

/**
 * Values replace store fields, actions replace store methods, and more goes to inWorkspace for
 * anything else, such as another settings store.
 */
function show(
  view: string,
  values: Partial<WorkspaceValues> = {},
  actions = {},
  more: Parameters<typeof inWorkspace>[1] = {},
) {
  // The values are spread last, so a test names just the fields it cares about and keeps the empty
  // defaults for the others.
  const store = createStore({
    teamMap: { running: [], queued: [], collaborations: [] },
    publishedApps: [],
    skillBurgers: [],
    profileError: null,
    ...values,
  } as unknown as WorkspaceValues);
  const loadProfileData = vi.fn(async () => {});
  // The actions come after the default loadProfileData and can replace it. In that case the mock
  // returned from show is not the one the view calls.
  const workspaceStore = { ...store, loadProfileData, ...actions } as unknown as WorkspaceStore;
  const selectThread = vi.fn();
  // Fifteen is more than the twelve that the diagram draws, so the limit can be tested without
  // extra setup.
  const bots = Array.from({ length: 15 }, (_, index) => makeBot(`bot ${index + 1}`));
  // The api starts empty, so a test that reaches the engine has to put the calls on it first, as
  // the export test does.
  const own = { selectThread, api: {} };
  const engine = { ...fakeEngine({ bots }).state, ...own } as unknown as EngineState;
  const element = <ProfileToolsModal view={view} onClose={() => {}} />;
  render(inWorkspace(element, { workspaceStore, engine, ...more }));
  return { store, engine, loadProfileData, selectThread };
}

it.each(['team', 'create-team', 'apps', 'skills'])(
  'in the view "%s": shows a loading error, and loads again on "Retry"',
  async (view) => {
    const { loadProfileData } = show(view, { profileError: 'Too many requests.' });
    await act(async () => {});
    expect(screen.getByText('Too many requests.')).toBeTruthy();
    await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Retry' })));
    // One call comes from opening the view and the second from the click on "Retry".
    expect(loadProfileData).toHaveBeenCalledTimes(2);
  },
);

it('says that skills are turned off instead of showing an empty list', async () => {
  const config = { features: { skillBurger: false } };
  const settings = { ...createStore({ config }), loadConfig: async () => null };
  // The skill list is empty here, so SkillsView renders its empty state inside SkillsOffNote, and
  // the note takes the place of that state.
  show('skills', {}, {}, { settingsStore: settings as unknown as SettingsStore });
  await act(async () => {});
  expect(screen.getByText('Skills are turned off for all bots.')).toBeTruthy();
  expect(screen.queryByText('No skills found')).toBeNull();
});

it('limits the team diagram to twelve bots, and links only work with a known thread', async () => {
  // The first task names an existing bot and a thread, so it becomes a button. The second names a
  // bot that is not in the team and has no thread, so it stays plain text.
  const running = [
    { id: 'a', label: 'Trip', botId: 'bot 2', threadId: 't', at: 0 },
    { id: 'b', label: 'Homeless', botId: 'gone' },
  ];
  const { selectThread } = show('team', { teamMap: { running, queued: [], collaborations: [] } });
  await act(async () => {});
  const diagram = within(screen.getByRole('region', { name: 'Team diagram' }));
  // The centre counts the whole team, 15, although only 12 bots are drawn as buttons.
  expect(diagram.getByText('15 bots')).toBeTruthy();
  expect(diagram.getAllByRole('button')).toHaveLength(12);
  expect(screen.getByText('Homeless').closest('button')).toBeNull();
  expect(screen.getByText('Tolva')).toBeTruthy();
  // The pattern matches just the start, because the button's name may hold more than the task
  // label.
  fireEvent.click(screen.getByRole('button', { name: /^Trip/ }));
  expect(selectThread).toHaveBeenCalledExactlyOnceWith('bot 2', 't');
});

it('shows the empty state only after loading has finished', async () => {
  // This promise stays open until the test resolves it, which holds the view in its loading state
  // for the first check.
  const reading = pending<void>();
  show('apps', {}, { loadProfileData: () => reading.promise });
  expect(screen.queryByText('No published apps')).toBeNull();
  await act(async () => reading.resolve());
  expect(screen.getByText('No published apps')).toBeTruthy();
});

it('shows for each skill its bot and whether it is editable, read-only or off', async () => {
  // The three skills cover the cases of a row: editable, read-only with an empty summary and an
  // unknown bot, and off. The last one also has canChange set, which shows that "Off" wins over
  // "Editable".
  const skillBurgers = [
    { name: 'plan', summary: 'Plans the week', canChange: true, botId: 'bot 1' },
    { name: 'plan', summary: '', canChange: false, botId: 'gone' },
    { name: 'prices', summary: 'Price list.md', canChange: true, isOff: true, botId: 'bot 1' },
  ];
  show('skills', { skillBurgers });
  await act(async () => {});
  // The textContent joins name, pill, summary and origin without spaces. An empty summary gives
  // the standard sentence, and the unknown bot 'gone' gives "Shared scenario".
  expect(screen.getAllByRole('article').map(({ textContent }) => textContent)).toEqual([
    'planEditablePlans the weekbot 1',
    'planRead-onlyScenario registered in Tolva.Shared scenario',
    'pricesOffPrice list.mdbot 1',
  ]);
});

it('saves no file when the team export fails', async () => {
  const saveBlob = vi.spyOn(saving, 'saveBlob').mockImplementation(() => {});
  const exportTeamBackup = vi.fn(async () => ({ format: 'openkova.backup' }));
  // Only the first call fails; the second falls back to the function above and succeeds. One test
  // thus covers the failure and the retry.
  exportTeamBackup.mockRejectedValueOnce(new EngineError('busy', 429));
  const { engine } = show('create-team');
  mockEngineCalls(engine.api, { exportTeamBackup });
  const press = () =>
    act(async () => fireEvent.click(screen.getByRole('button', { name: 'Export team' })));
  await press();
  // The alert shows a readable text for the status 429, not the raw message 'busy'.
  expect(screen.getByRole('alert').textContent).toMatch(/^Too many requests/);
  expect(saveBlob).not.toHaveBeenCalled();
  await press();
  // Starting the export again has cleared the earlier error.
  expect(screen.queryByRole('alert')).toBeNull();
  expect(saveBlob).toHaveBeenCalledExactlyOnceWith(expect.any(Blob), 'tolva-team-backup.json');
});
