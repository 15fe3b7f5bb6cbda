/*
 * Tests the settings page through its visible controls, with engine calls replaced by mocks. Each
 * test renders the page with show(), which also waits for the first load, and then edits, saves or
 * applies a group. The checks cover what reaches the engine, what is left in localStorage and
 * which message the user sees. Storage and the rendered page are shared state, so both are cleared
 * between tests.
 */
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { EngineError } from '../../engine/errors';
import { sharedBotsKey } from '../../engine/sharedBots';
import { makeBot, settle } from '../../shell/engineState/testEngine';
import { makeInstance } from '../testing/makeInstance';
import { option, renderWithModels } from '../testing/renderWithModels';
import { ModelGroupsSettings } from './ModelGroupsSettings';

const account = makeInstance('a', 'Server', { models: { default: '', options: [option('one')] } });
const primary = { instanceId: 'a', model: 'one' };
/**
 * Reads the raw storage entry, so the tests see what was really written and not what the page
 * holds in memory.
 */
const stored = () => JSON.parse(localStorage.getItem('tolva-460-model-groups') ?? '[]');
/**
 * Status 404 is one of the two that make the page fall back to storage in the browser.
 */
const missing = new EngineError('no such path', 404);

/**
 * Passing an Error makes the request for the groups fail with it.
 */
async function show(groups: object[] | Error) {
  const calls = {
    getModelGroups: vi.fn(async () => {
      if (groups instanceof Error) throw groups;
      return groups;
    }),
    saveModelGroup: vi.fn(),
    setModel: vi.fn(),
    setFallback: vi.fn(),
  };
  const bots = ['ann', 'bob', 'cat'].map((id) => makeBot(id));
  const test = renderWithModels(<ModelGroupsSettings />, bots, [account], calls);
  // Lets the load on mount finish, because the buttons stay disabled while it runs.
  await act(settle);
  return { ...test, calls };
}
const press = (name: string) =>
  act(async () => {
    fireEvent.click(screen.getByRole('button', { name }));
    await settle();
  });
const tick = (name: string) => fireEvent.click(screen.getByRole('checkbox', { name }));
const setName = (value: string) =>
  fireEvent.change(screen.getByLabelText('Group name'), { target: { value } });

beforeEach(() => localStorage.clear());
afterEach(cleanup);

it('saves a group in the engine and applies its models to its bots', async () => {
  // Marks bob as lent, so applying the group has to skip him.
  localStorage.setItem(sharedBotsKey, '{"bob":{"sponsor":"Ann"}}');
  // The group has no main model, which is why applying is disabled at first. The id "gone" belongs
  // to no bot.
  const known = { id: 'g', name: 'Readers', botIds: ['ann', 'bob', 'gone'], fallback: [primary] };
  const { calls, engine } = await show([known]);
  fireEvent.click(screen.getByRole('button', { name: /Readers/ }));
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Apply to group' }).disabled).toBe(
    true,
  );
  fireEvent.change(screen.getByLabelText('Primary model'), { target: { value: 'a::one' } });
  tick('cat');
  // The spaces around the name are trimmed on save.
  setName(' Writers ');
  await press('Save group');
  const group = { ...known, name: 'Writers', botIds: [...known.botIds, 'cat'] };
  expect(calls.saveModelGroup).toHaveBeenCalledWith({ ...group, modelSelection: primary });
  expect(screen.getByText('Group saved in Tolva.')).toBeTruthy();
  expect(stored()).toEqual([]);

  await press('Apply to group');
  // Of the four ids, bob is skipped as lent and "gone" as unknown, which leaves two bots.
  expect(calls.setModel.mock.calls).toEqual([
    ['ann', 'ann-main', primary, true],
    ['cat', 'cat-main', primary, true],
  ]);
  expect(calls.setFallback).toHaveBeenLastCalledWith('cat', [primary]);
  expect(engine.refreshAll).toHaveBeenCalledOnce();
  expect(screen.getByText('Models applied to 2 bots')).toBeTruthy();
});

it('keeps what was changed in a group elsewhere', async () => {
  const known = {
    id: 'g',
    name: 'Readers',
    botIds: ['ann'],
    fallback: [],
    modelSelection: primary,
  };
  const { calls } = await show([known]);
  fireEvent.click(screen.getByRole('button', { name: /Readers/ }));
  tick('cat');
  const latest = { ...known, name: 'Writers', botIds: ['ann', 'bob'] };
  // From here on the engine returns another version, as if the group had been changed elsewhere
  // after this page loaded it.
  calls.getModelGroups.mockResolvedValue([latest]);
  await press('Save group');
  // The name was not edited here, so the newer "Writers" stays. The list of bots is merged: bob
  // was added elsewhere and cat here, so both are in the result.
  expect(calls.saveModelGroup).toHaveBeenCalledWith({ ...latest, botIds: ['ann', 'bob', 'cat'] });
});

it('focuses the name field for a new group', async () => {
  await show([]);
  fireEvent.click(screen.getByRole('button', { name: 'New group' }));
  expect(document.activeElement).toBe(screen.getByLabelText('Group name'));
});

it('stops at the first bot that refuses the model and shows the reason', async () => {
  const group = { id: 'g', name: 'All', botIds: ['ann', 'bob'], modelSelection: primary };
  const { calls } = await show([{ ...group, fallback: [] }]);
  fireEvent.click(screen.getByRole('button', { name: /All/ }));
  // Rejects one call only. A second call would succeed, so the single call expected below proves
  // that the loop stopped before bob.
  calls.setModel.mockRejectedValueOnce(new EngineError('gone', 409));
  await press('Apply to group');
  expect(calls.setModel).toHaveBeenCalledOnce();
  expect(screen.getByRole('alert').textContent).toContain('State changed');
});

it('stores groups in the browser when the engine cannot store them', async () => {
  // The entry is partly damaged: the number 7 is dropped from the bots, and the missing fallback
  // becomes an empty list.
  const kept = { id: 'old', name: 'Old', botIds: ['ann', 7], modelSelection: 'damaged' };
  // The second entry has no name and no bots, so it is left out completely.
  localStorage.setItem('tolva-460-model-groups', JSON.stringify([kept, { id: 'x' }]));
  const { calls, unmount } = await show(missing);
  expect(screen.getByText(/The server group route is unavailable/)).toBeTruthy();
  setName('New');
  tick('ann');
  await press('Save group');
  // The load has already shown that the route is missing, so the save does not try the engine
  // again.
  expect(calls.saveModelGroup).not.toHaveBeenCalled();
  expect(stored()).toMatchObject([
    { id: 'old', botIds: ['ann'], fallback: [] },
    { name: 'New', botIds: ['ann'] },
  ]);
  expect(screen.getByRole('button', { name: /New.*1 bot · in the browser/ })).toBeTruthy();

  // Simulates a full storage. The group then lives in memory only, which the alert says, and its
  // row still shows the new name.
  const setItem = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  setName('Newer');
  await press('Save group');
  expect(screen.getByRole('alert').textContent).toContain('only until reload');
  expect(screen.getByRole('button', { name: /Newer/ })).toBeTruthy();
  setItem.mockRestore();
  unmount();

  // After an update the engine can store groups. A group in the browser moves to the engine when
  // it is saved.
  const newest = await show([]);
  fireEvent.click(screen.getByRole('button', { name: /Old/ }));
  await press('Save group');
  expect(newest.calls.saveModelGroup).toHaveBeenCalledOnce();
  // "Old" has left the browser after its save in the engine. "Newer" is stored now although its
  // own write failed, because this write covers all remaining groups held in memory. It keeps the
  // id of "New" and has therefore replaced it.
  expect(stored()).toMatchObject([{ name: 'Newer' }]);
});
