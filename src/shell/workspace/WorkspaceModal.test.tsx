/*
 * Renders the workspace window with a fake engine and a fake workspace store, then clicks through
 * it and checks what the user sees. The open helper puts both fakes into the context and waits for
 * the first loads, while makeStore imitates how the list of skills empties and fills again. Calls
 * to the engine end in the mocks under calls, so a test can inspect them or make one fail.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { EngineClient } from '../../engine/client/EngineClient';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import { EngineError } from '../../engine/errors';
import type { ConnectedService, Skill } from '../../engine/records/workspaceTypes';
import { createStore } from '../../engine/store';
import { makeBot } from '../engineState/testEngine';
import { screens } from '../screens/screenRegistry';
import { inWorkspace } from '../screens/testing/inWorkspace';
import { restoreScreens } from '../screens/testing/restoreScreens';
import { fakeEngine } from '../stores/testing/fakes';
import type { SettingsStore, WorkspaceStore, WorkspaceValues } from '../stores/types';
import { WorkspaceModal } from './WorkspaceModal';

const skill = (name: string, values: Partial<Skill> = {}): Skill => ({
  name,
  description: '',
  enabled: true,
  warnings: [],
  ...values,
});

const listing = (...names: string[]) => ({
  ...{ pages: [], apps: [], folderFiles: [] },
  files: names.map((name) => ({ id: name, name, path: name, kind: 'file' as const })),
});

/** A store that clears its list before each load, like the real one. */
function makeStore(skills: Skill[]) {
  const store = createStore({ skills, skillsError: null } as unknown as WorkspaceValues);
  // Holds the list outside the store, so that it survives the clearing in loadSkills and a reload
  // brings back the skills with their changed switches.
  let kept = skills;
  const loadSkills = vi.fn(async () => {
    // The list is emptied before the await and filled after it, which gives the page a chance to
    // see the gap that it has to bridge.
    store.set({ skills: [], skillsError: null });
    await Promise.resolve();
    store.set({ skills: kept });
  });
  const setSkillEnabled = vi.fn(async (_bot: string, name: string, enabled: boolean) => {
    // This has to happen before the reload, because loadSkills publishes whatever kept holds at
    // that time.
    kept = kept.map((one) => (one.name === name ? { ...one, enabled } : one));
    await loadSkills();
  });
  return {
    ...store,
    loadSkills,
    setSkillEnabled,
    loadLibrary: vi.fn(),
    calls: {
      addSkillSource: vi.fn(async () => ({})),
      addSkillText: vi.fn(async () => ({})),
      getAllLibrary: vi.fn(async () => listing('plan.md', 'notes.md')),
    },
  };
}

async function open(
  initialTab: string,
  store = makeStore([]),
  connections: ConnectedService[] = [],
) {
  const bot = makeBot('a');
  const { state } = fakeEngine({
    selectedBot: bot,
    selection: { botId: 'a', threadId: 'a-main' },
    connections,
    sectionErrors: {},
  });
  const onOpenSettings = vi.fn();
  const actions = { loadMcpServers: vi.fn(), loadConfig: vi.fn() };
  const settings = { ...createStore({}), ...actions };
  render(
    inWorkspace(<WorkspaceModal initialTab={initialTab} onClose={() => {}} />, {
      callbacks: { onOpenSettings },
      settingsStore: settings as unknown as SettingsStore,
      engine: Object.assign(state, { api: mockEngineCalls(new EngineClient(), store.calls) }),
      workspaceStore: store as unknown as WorkspaceStore,
    }),
  );
  // Lets the promises that the effects start on mounting settle before the test looks at the page.
  await act(async () => {});
  return onOpenSettings;
}

function MemoryPanel() {
  return <p>What the bot remembers</p>;
}

afterEach(() => {
  cleanup();
  // Needed because a test writes its own panel into the shared screens object, which would
  // otherwise carry over to the next test.
  restoreScreens();
});

it('opens the requested page of the workspace window', async () => {
  Object.assign(screens, { MemoryPanel: async () => ({ MemoryPanel }) });
  await open('memory');
  // The panel comes from an async loader, so this waits for it to appear instead of reading the
  // page at once.
  expect(await screen.findByText('What the bot remembers')).toBeTruthy();
  fireEvent.click(screen.getByRole('button', { name: 'Skills' }));
  expect(screen.queryByText('What the bot remembers')).toBeNull();
});

it('shows a service as connected while its connection is being checked again', async () => {
  // Both flags are set on purpose: a pending check must not hide that the service is connected.
  const service = { id: 'mail', name: 'Mail', connected: true, pending: true };
  await open('connections', undefined, [service]);
  expect(screen.getByText(/^The engine is checking the connection/)).toBeTruthy();
  expect(screen.getByText('Connected')).toBeTruthy();
});

it('shows the files of one bot, and on request those of all', async () => {
  const store = makeStore([]);
  // The list is set by hand because loadLibrary is a bare mock that stores nothing.
  store.set({ library: listing('plan.md') });
  await open('files', store);
  // A function, because the rows must be read again after the choice of files changes.
  const files = () => screen.getAllByRole('article').map((row) => row.querySelector('strong'));
  expect(files().map((name) => name?.textContent)).toEqual(['plan.md']);
  const whose = screen.getByRole('combobox', { name: 'Whose files to show' });
  await act(async () => {
    fireEvent.change(whose, { target: { value: 'all' } });
  });
  expect(files().map((name) => name?.textContent)).toEqual(['plan.md', 'notes.md']);
});

it('keeps the switch of a skill in its place while the skills reload', async () => {
  const store = makeStore([skill('letters'), skill('trips', { staged: true, enabled: false })]);
  await open('skills', store);
  // The label names what a click would do, so "Disable letters" means that the skill is on now.
  const toggle = screen.getByRole('switch', { name: 'Disable letters' });
  await act(async () => {
    fireEvent.click(toggle);
  });
  expect(store.setSkillEnabled).toHaveBeenCalledWith('a', 'letters', false, 'a-main');
  // Compares the DOM nodes themselves. This holds only if the row stayed mounted while the store's
  // list was empty during the reload.
  expect(screen.getByRole('switch', { name: 'Enable letters' })).toBe(toggle);
  expect(screen.getByText('Awaiting review')).toBeTruthy();
  // A staged skill is listed, but cannot be switched on yet.
  expect(screen.getByRole<HTMLButtonElement>('switch', { name: 'Enable trips' }).disabled).toBe(
    true,
  );
});

it('adds a skill by its source, and keeps the form when the engine rejects it', async () => {
  const store = makeStore([]);
  // Only the first attempt is rejected. The second one reaches the default mock, which succeeds.
  store.calls.addSkillSource.mockRejectedValueOnce(new EngineError('Taken', 400, 'skill_exists'));
  await open('skills', store);
  fireEvent.click(screen.getByRole('button', { name: 'Add' }));
  const type = (label: RegExp, value: string) =>
    fireEvent.change(screen.getByLabelText(label), { target: { value } });
  // The name is typed before the source, since a filled source disables the name field.
  type(/^Name/, 'Letters');
  type(/^Description/, 'Be brief');
  type(/^Source/, ' team/trips ');
  expect(screen.getByLabelText<HTMLInputElement>(/^Name/).disabled).toBe(true);

  const add = () =>
    act(async () => {
      fireEvent.click(screen.getByRole('button', { name: 'Add skill' }));
    });
  await add();
  expect(screen.getByRole('alert').textContent).toContain('Check the');
  await add();
  // The second attempt succeeds without typing anything again, which shows that the form kept its
  // values. The spaces around the source are trimmed.
  expect(store.calls.addSkillSource).toHaveBeenLastCalledWith('a', 'team/trips');
  // A name was entered too, but a source takes precedence over it.
  expect(store.calls.addSkillText).not.toHaveBeenCalled();
  expect(screen.queryByRole('button', { name: 'Add skill' })).toBeNull();
});

it('offers to load the skills again after a failure', async () => {
  const store = makeStore([skill('letters')]);
  // Replaces only the first load, so that Retry runs the normal one and gets the skill.
  store.loadSkills.mockImplementationOnce(async () => {
    store.set({ skills: [], skillsError: 'Cannot reach Tolva' });
  });
  await open('skills', store);
  expect(screen.getByText('Cannot reach Tolva')).toBeTruthy();
  await act(async () => {
    fireEvent.click(screen.getByRole('button', { name: 'Retry' }));
  });
  expect(screen.getByRole('switch', { name: 'Disable letters' })).toBeTruthy();
});
