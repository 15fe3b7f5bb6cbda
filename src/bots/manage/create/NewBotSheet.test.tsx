/*
 * Drives the two forms for a new bot, NewBotSheet and CreateAssistantModal, through the page with
 * a mocked createBot. The open helper renders either form with one preset or with a preset error,
 * and the other helpers type, choose, press and submit. Looks, the mascot pack and the pending
 * intent live outside the forms, so the hooks reset storage, mocks and intent around each case.
 * Some cases call cleanup in the middle, to close one form and see what remains for the next.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import type { ComponentType } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { EngineError } from '../../../engine/errors';
import { createStore } from '../../../engine/store';
import { makeBot } from '../../../shell/engineState/testEngine';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { fakeEngine, pending } from '../../../shell/stores/testing/fakes';
import type { SettingsStore, WorkspaceStore } from '../../../shell/stores/types';
import { getMascotLook } from '../../avatar/looks/lookStore';
import { currentMascotPack } from '../../avatar/looks/packStore';
import { CreateAssistantModal } from './CreateAssistantModal';
import { NewBotSheet } from './NewBotSheet';
import {
  type PendingCreateIntent,
  setPendingCreateIntent,
  takePendingCreateIntent,
} from './pendingCreateIntent';

const preset = { id: 'planner', name: 'Planner', title: 'Week', description: 'Plans the week.' };
const onClose = vi.fn();
const createBot = vi.fn();
const selectThread = vi.fn();
/**
 * The bot "new" is already in the state, with the id that createBot returns, so a form can find
 * the main thread "home" to open after the creation.
 */
const engine = fakeEngine({ bots: [makeBot('new', { mainThreadId: 'home' })] });

/**
 * With an error the preset list is empty, so "planner" can be chosen only without one. The store
 * starts in its final state, and loadPresets does nothing.
 */
function open(Form: ComponentType<{ onClose: () => void }>, presetsError: string | null = null) {
  const presets = presetsError ? [] : [preset];
  const state = createStore({ presets, presetsError });
  const workspaceStore = {
    ...state,
    loadPresets: vi.fn(async () => {}),
  } as unknown as WorkspaceStore;
  render(
    inWorkspace(<Form onClose={onClose} />, {
      engine: { ...engine.state, selectThread },
      settingsStore: { createBot } as unknown as SettingsStore,
      workspaceStore,
    }),
  );
  return state;
}

const field = (id: string) => document.getElementById(id) as HTMLInputElement;
const type = (id: string, value: string) => fireEvent.change(field(id), { target: { value } });
const choosePreset = (value: string) =>
  fireEvent.change(document.querySelector('select') as HTMLSelectElement, { target: { value } });
const press = (role: string, name: string) => fireEvent.click(screen.getByRole(role, { name }));
const submit = () => fireEvent.submit(document.querySelector('form') as HTMLFormElement);

beforeEach(() => {
  localStorage.clear();
  // The reset also drops an answer set by an earlier case, such as a promise that rejects, so the
  // normal answer is set again afterwards.
  for (const mock of [onClose, selectThread, createBot]) mock.mockReset();
  createBot.mockResolvedValue({ id: 'new' });
});
afterEach(() => {
  cleanup();
  // The classic form leaves a pending intent in place, and it would fill the sheet in the next
  // case.
  setPendingCreateIntent(null);
});

it('creates a bot with the selected face and opens its main thread', async () => {
  open(NewBotSheet);
  // A name of spaces alone counts as missing, so submitting must not reach the engine.
  type('tolva-bot-title', '  ');
  submit();
  expect(createBot).not.toHaveBeenCalled();

  type('tolva-bot-title', ' Nora ');
  press('tab', 'Critters');
  press('radio', 'Lion');
  press('radio', 'White');
  choosePreset('planner');
  submit();
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  // The name arrives trimmed, and it also becomes the title because no role was entered.
  expect(createBot).toHaveBeenCalledWith({
    name: 'Nora',
    title: 'Nora',
    description: '',
    appearance: { family: 'platinum', variant: 12 },
    presetId: 'planner',
  });
  // The engine receives only a family and a variant. The look itself is stored on the device under
  // the id that the engine returned.
  expect(getMascotLook('new')).toEqual({ face: 'lion', color: 'white' });
  expect(selectThread).toHaveBeenCalledWith('new', 'home');
});

it('a selected pack applies to all bots, even if no bot is created', () => {
  open(NewBotSheet);
  press('tab', 'Toys');
  expect(currentMascotPack()).toBe('toys');
  // Closes the sheet without submitting. The pack must survive this, unlike the fields of the
  // form.
  cleanup();
  expect(currentMascotPack()).toBe('toys');
});

it('is empty each time it opens', () => {
  open(NewBotSheet);
  type('tolva-bot-title', 'Nora');
  type('tolva-bot-role', 'Travel');
  press('radio', 'Rose Gold · Concierge');
  cleanup();
  open(NewBotSheet);
  expect([field('tolva-bot-title').value, field('tolva-bot-role').value]).toEqual(['', '']);
  // The custom picture chosen before the sheet was closed must be gone too, not only the texts.
  expect(screen.getByTestId('create-preview-r18').dataset.r18Custom).toBeUndefined();
});

it('stays open until the engine responds, and keeps the input after an error', async () => {
  // A promise that the test settles itself keeps the form busy, so the Escape key can be tried
  // before the engine has answered.
  const answer = pending<never>();
  createBot.mockReturnValue(answer.promise);
  open(NewBotSheet);
  type('tolva-bot-title', 'Nora');
  submit();
  fireEvent.keyDown(window, { key: 'Escape' });
  expect(onClose).not.toHaveBeenCalled();

  // Waits until React has applied the rejection. The form is then no longer busy, so the same key
  // that was ignored above closes it below.
  await act(async () => answer.reject(new EngineError('', 409, 'too_many_bots')));
  expect((await screen.findByRole('alert')).textContent).toContain('no room');
  expect(field('tolva-bot-title').value).toBe('Nora');
  expect(selectThread).not.toHaveBeenCalled();
  fireEvent.keyDown(window, { key: 'Escape' });
  expect(onClose).toHaveBeenCalledOnce();
});

it('reports that the face could not be saved on this device', async () => {
  // Every write to the storage fails from here on. The bot itself is still created, so the sheet
  // closes as usual and the problem appears as a notice, not as an error in the form.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  open(NewBotSheet);
  type('tolva-bot-title', 'Nora');
  submit();
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  expect(engine.setNotice).toHaveBeenCalledWith(expect.stringContaining('The face was not saved'));
});

it('the random button replaces a custom picture by a drawn face', () => {
  open(NewBotSheet);
  const preview = () => screen.getByTestId('create-preview-r18').dataset.r18Custom;
  // Selects a custom picture, which the preview reports as "lion". The random button has to remove
  // it, or it would go on hiding the drawn face.
  press('radio', 'Rose Gold · Concierge');
  expect(preview()).toBe('lion');
  press('button', 'Random face');
  expect(preview()).toBeUndefined();

  // The field must not belong to the form, because Enter would then submit it and create the bot.
  press('tab', 'My Custom');
  expect(screen.getByRole<HTMLInputElement>('textbox', { name: /mascot/ }).form).toBeNull();
});

it.each<[string, PendingCreateIntent, string, string]>([
  ['the requested task', { task: 'Plan my trips' }, 'Plan my trips', ''],
  ['the requested preset', { templateId: 'planner' }, '', 'planner'],
  ['no preset if the requested one does not exist', { templateId: 'gone' }, '', ''],
])('fills the form for a new bot only once with %s', (_, intent, role, presetId) => {
  // Has to be set before the sheet opens, because the sheet fills its fields from it.
  setPendingCreateIntent(intent);
  open(NewBotSheet);
  expect(field('tolva-bot-role').value).toBe(role);
  expect(document.querySelector('select')?.value).toBe(presetId);
  // The sheet has already taken the intent, so opening it again would not fill in the same
  // request.
  expect(takePendingCreateIntent()).toBeNull();
});

it('the classic form sends a description, and keeps a pending task for the new form', async () => {
  setPendingCreateIntent({ task: 'Plan my trips' });
  open(CreateAssistantModal, 'No presets today.');
  expect(screen.getByRole('alert').textContent).toBe('No presets today.');
  type('tolva-bot-title', 'Nora');
  type('tolva-bot-role', 'Travel');
  type('tolva-bot-about', ' Quiet places. ');
  // The two presses change different halves of the appearance: Nova gives variant 9 and Ice gives
  // the family.
  press('button', 'Nova');
  press('button', 'Ice');
  press('button', 'Create assistant');
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  expect(createBot).toHaveBeenCalledWith({
    name: 'Nora',
    title: 'Travel',
    description: 'Quiet places.',
    appearance: { family: 'ice', variant: 9 },
  });
  expect(selectThread).toHaveBeenCalledWith('new', 'home');
  // The classic form did not fill its role field from the task or take it, so the sheet can still
  // use it later.
  expect(takePendingCreateIntent()).toEqual({ task: 'Plan my trips' });
});

it('the classic form opens at its top, and scrolls to the description of a newly chosen preset', () => {
  const scrollIntoView = vi.fn();
  // Replaced before the form opens, so that a scroll during the first render would be recorded as
  // well.
  HTMLElement.prototype.scrollIntoView = scrollIntoView;
  open(CreateAssistantModal);
  expect(scrollIntoView).not.toHaveBeenCalled();
  choosePreset('planner');
  expect(scrollIntoView).toHaveBeenCalledOnce();
});

/**
 * The custom picture behind the option "Rose Gold · Concierge", in the form in which a look stores
 * it.
 */
const lion = { kind: 'lion', id: 'lion-rose' };

// The second column lists the eye buttons pressed in the classic form. With none, the whole look
// from the sheet is kept; Ice changes only the colour, and Nova replaces the face and drops the
// lion.
it.each([
  ['the lion from the sheet', [], { face: 'owl', color: 'pink', custom: lion }],
  ['the colour of another eye', ['Ice'], { face: 'owl', color: 'teal', custom: lion }],
  ['the shape of another eye', ['Nova'], { face: 'dog', color: 'pink' }],
])('the classic form continues with what was entered, and saves %s', async (_, presses, look) => {
  const onClassic = vi.fn();
  open((props) => <NewBotSheet {...props} onClassic={onClassic} />);
  type('tolva-bot-title', 'Nora');
  type('tolva-bot-role', 'Travel');
  press('tab', 'Critters');
  press('radio', 'Owlet');
  press('radio', 'Rose Gold · Concierge');
  choosePreset('planner');
  press('button', 'Advanced');
  // Removes the sheet, so that whatever the classic form shows next can come only from the draft
  // that the sheet passed to onClassic.
  cleanup();

  // The first argument of the last onClassic call is the draft, with both the fields and the look.
  open((props) => <CreateAssistantModal {...props} draft={onClassic.mock.lastCall?.[0]} />);
  for (const name of presses) press('button', name);
  press('button', 'Create assistant');
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  const entered = { name: 'Nora', title: 'Travel', presetId: 'planner' };
  // The appearance is left out of this check because it differs between the rows; the saved look
  // below covers that difference.
  expect(createBot).toHaveBeenCalledWith(expect.objectContaining(entered));
  expect(getMascotLook('new')).toEqual(look);
});
