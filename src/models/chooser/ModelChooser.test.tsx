/*
 * Drives the model chooser through its rendered controls, with test instances and a stubbed
 * starter catalogue. `show` renders a chooser for one bot, `press` clicks an option and waits for
 * the engine, and `chosen` and `names` read back what is on screen. The `saved` list returned by
 * `show` records the selections that were accepted, so most cases compare it with the checked
 * options. The starter access is loaded before rendering and reset before each test.
 */
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import type { ModelSelection } from '../../engine/records/types';
import { sharedBotsKey } from '../../engine/sharedBots';
import { makeBot, settle } from '../../shell/engineState/testEngine';
import { useStore } from '../../shell/kit/useStore';
import { screens } from '../../shell/screens/screenRegistry';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { loadStarterCatalog } from '../starter/catalog';
import { makeInstance } from '../testing/makeInstance';
import { option, renderWithModels } from '../testing/renderWithModels';
import { ModelChooser } from './ModelChooser';

/**
 * Nine models are one more than the list shows without a search field.
 */
const many = Array.from({ length: 9 }, (_, at) => option(`model-${at}`));
/**
 * The first account has a model with effort levels and one without, the second has a long list,
 * and the third is unavailable and must not be offered.
 */
const accounts = [
  makeInstance('few', 'Few', {
    models: {
      default: '',
      options: [option('thinker', { efforts: ['low', 'high'] }), option('plain')],
    },
  }),
  makeInstance('many', 'Many', { models: { default: '', options: many } }),
  makeInstance('off', 'Off', { available: false }),
];

const onSaved = vi.fn();
/**
 * Reads the bot from the store, so a saved selection comes back as the `current` prop and the
 * checked options follow it.
 */
function Chooser() {
  const { engine } = useWorkspace();
  const bot = useStore(engine, (state) => state.bots[0]);
  return (
    bot && (
      <ModelChooser bot={bot} threadId="a-main" current={bot.modelSelection} onSaved={onSaved} />
    )
  );
}
const free = { instanceId: 'tolva-starter', model: 'free' };
/**
 * Replaces the real starter panel with one button that reports a fixed selection, which keeps the
 * test to how the chooser handles the callback.
 */
function FreePanel({ onChoose }: { onChoose: (selection: ModelSelection, name: string) => void }) {
  return (
    <button type="button" onClick={() => onChoose(free, 'model:free')}>
      Take it
    </button>
  );
}
const show = (modelSelection?: ModelSelection, instances = accounts) =>
  renderWithModels(<Chooser />, [makeBot('a', { modelSelection })], instances);

const radio = (name: string) => screen.getByRole<HTMLButtonElement>('radio', { name });
/**
 * The asynchronous `act` lets the save and the resulting state updates finish before the next
 * expectation.
 */
const press = (name: string) =>
  act(async () => {
    fireEvent.click(radio(name));
    await settle();
  });
/**
 * Returns the options of one group in display order, so the expectations check the order as well.
 */
const names = (group: string) =>
  [...screen.getByRole('radiogroup', { name: group }).children].map((one) => one.textContent);
const chosen = () => screen.getAllByRole('radio', { checked: true }).map((one) => one.textContent);

/**
 * The response must be stubbed before the catalogue is loaded, and `fresh` asks for a new load so
 * that the result of the preceding test is not kept.
 */
function grantStarter(isGranted: boolean) {
  stubFetch({ body: { ok: isGranted, refused: !isGranted } });
  return loadStarterCatalog({ fresh: true });
}

beforeEach(async () => {
  await grantStarter(false);
  localStorage.clear();
  onSaved.mockClear();
});
afterEach(cleanup);

it('saves each new choice immediately, but not an unchanged one', async () => {
  const { saved } = show({ instanceId: 'few', model: 'thinker', effort: 'high' });
  expect(names('Operator')).toEqual(['Few', 'Many']);
  expect(chosen()).toEqual(['Few', 'thinker', 'High']);
  // `High` is already selected, so this click must not reach the engine.
  await press('High');
  expect(saved).toEqual([]);
  await press('Default');
  await press('plain');
  expect(saved).toEqual([
    { instanceId: 'few', model: 'thinker' },
    { instanceId: 'few', model: 'plain' },
  ]);
  // The default level belongs to `thinker`, which has efforts, so the callback receives true;
  // `plain` has none and gives false.
  expect(onSaved.mock.calls.map(([, hasLevels]) => hasLevels)).toEqual([true, false]);
  expect(screen.getByText('This model has no effort levels')).toBeTruthy();
});

it('lists and filters the models of another account without choosing one', async () => {
  const { saved } = show({ instanceId: 'few', model: 'plain' });
  expect(screen.queryByRole('searchbox')).toBeNull();
  expect(screen.queryByRole('status')).toBeNull();
  await press('Many');
  // Opening another account only changes what is listed. Nothing is saved, and no model is checked
  // because the current one belongs to `few`.
  expect([saved, chosen()]).toEqual([[], ['Many']]);
  expect(screen.getByRole('status').textContent).toBe('Nothing has changed yet. Choose a model.');
  const filter = screen.getByRole('searchbox', { name: 'Filter models' });
  // The capitals and the spaces around the text check that neither affects the match.
  fireEvent.change(filter, { target: { value: ' MODEL-3 ' } });
  expect(names('Model')).toEqual(['model-3']);
  fireEvent.change(filter, { target: { value: 'nothing' } });
  expect(screen.getByText('No models match')).toBeTruthy();
  await press('Few');
  expect(screen.queryByRole('status')).toBeNull();
  await press('Many');
  // All nine models are back because switching accounts clears the filter.
  expect(names('Model')).toHaveLength(9);
  await press('model-3');
  expect(screen.queryByRole('status')).toBeNull();
});

it('blocks other choices while saving, and shows an error when the engine refuses', async () => {
  const { accept, saved } = show({ instanceId: 'few', model: 'plain' });
  // Holds the resolver of the pending save, so the test can look at the blocked state first and
  // then answer with false.
  let refuse: (isSaved: boolean) => void = () => {};
  accept.mockImplementationOnce(() => new Promise((resolve) => (refuse = resolve)));
  radio('thinker').focus();
  await press('thinker');
  expect(radio('plain').disabled).toBe(true);
  await act(async () => refuse(false));
  expect(screen.getByRole('alert').textContent).toBe(
    'The server did not save the model. Try again.',
  );
  // After the refusal the former model is still the checked one and nothing has been recorded.
  expect([saved, chosen()]).toEqual([[], ['Few', 'plain']]);
  // The options are disabled during the save, so the focus has to be on the pressed option again
  // afterwards for keyboard users to continue there.
  expect(document.activeElement).toBe(radio('thinker'));
  expect(onSaved).not.toHaveBeenCalled();
});

it('shows a notice for a model that cannot use tools', async () => {
  const options = [option('small', { lacksTools: true }), option('large')];
  show({ instanceId: 'few', model: 'large' }, [
    makeInstance('few', 'Few', { models: { default: '', options } }),
  ]);
  expect(screen.queryByText(/only answers/)).toBeNull();
  await press('small');
  expect(screen.getByText(/only answers/)).toBeTruthy();
});

it('moves the focus with the keyboard without choosing', () => {
  const { saved } = show({ instanceId: 'few', model: 'plain' });
  const key = (name: string) => {
    fireEvent.keyDown(document.activeElement as Element, { key: name });
    return document.activeElement?.textContent;
  };
  radio('plain').focus();
  // The group holds `thinker` and then `plain`, so the arrows wrap at both ends. A key without a
  // function leaves the focus alone.
  expect(['ArrowDown', 'ArrowUp', 'Home', 'End', 'a'].map(key)).toEqual([
    'thinker',
    'plain',
    'thinker',
    'plain',
    'plain',
  ]);
  expect(saved).toEqual([]);
  // Only one option can be reached with Tab, and after the key presses that is still the selected
  // one.
  expect([radio('plain').tabIndex, radio('thinker').tabIndex]).toEqual([0, -1]);
});

it('opens on the first account when the chosen one is gone, or shows that none exists', () => {
  const { unmount } = show({ instanceId: 'gone', model: 'old' });
  expect(chosen()).toEqual(['Few']);
  // With no model checked, the first option takes the Tab stop; otherwise the group could not be
  // entered by keyboard.
  expect(radio('thinker').tabIndex).toBe(0);
  unmount();
  show({ instanceId: 'gone', model: 'old' }, []);
  expect(screen.getByText('No connected providers')).toBeTruthy();
});

it('lists the free allowance first if it is available', async () => {
  const { StarterOperatorPanel } = screens;
  Object.assign(screens, {
    StarterOperatorPanel: async () => ({ StarterOperatorPanel: FreePanel }),
  });
  await grantStarter(true);
  const { unmount } = show(undefined, []);
  // The allowance is an operator without an instance, so it appears alone while the note about
  // missing providers remains.
  expect([names('Operator'), chosen()]).toEqual([['Tolva'], ['Tolva']]);
  expect(screen.getByText('No connected providers')).toBeTruthy();
  unmount();
  // The list now also contains an instance with the starter's own id. It must not show up as a
  // second operator beside `Tolva`.
  const { saved } = show(undefined, [...accounts, makeInstance('tolva-starter')]);
  expect(names('Operator')).toEqual(['Tolva', 'Few', 'Many']);
  // Although the allowance is listed first, a bot without a selection opens on the first ordinary
  // account.
  expect(chosen()).toEqual(['Few']);
  await press('Tolva');
  expect(screen.queryByText('No connected providers')).toBeNull();
  fireEvent.click(await screen.findByRole('button', { name: 'Take it' }));
  await act(settle);
  expect([saved, chosen()]).toEqual([[free], ['Tolva']]);
  Object.assign(screens, { StarterOperatorPanel });
});

it("locks the models of a shared bot until it runs on the user's own account", () => {
  // Marks bot `a` as shared and records `few` as the user's own account for it.
  localStorage.setItem(sharedBotsKey, '{"a":{"ownInstanceId":"few"}}');
  const { unmount } = show({ instanceId: 'sponsor:x', model: 'theirs' });
  // One radio is the locked provider and the other stands for the sponsor's model.
  expect(screen.getAllByRole('radio')).toHaveLength(2);
  expect(
    screen.getByRole<HTMLButtonElement>('radio', { name: "Sponsor's provider" }).disabled,
  ).toBe(true);
  expect(screen.getByText(/^The provider is set by the sponsor/)).toBeTruthy();
  expect(screen.getByText("Sponsor's model")).toBeTruthy();
  unmount();
  // The entry in the storage is still there; the selected account alone decides that the normal
  // chooser returns.
  show({ instanceId: 'few', model: 'plain' });
  expect(chosen()).toEqual(['Few', 'plain']);
});
