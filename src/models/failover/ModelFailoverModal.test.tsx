/*
 * Checks the modal from the user's side: the tests change the fields, press the save button and
 * compare what reaches the engine. The main model arrives in saved and the backups in the
 * setFallback mock, so each test can tell the two apart. They cover gaps in the chain,
 * disconnected accounts, changes made elsewhere and a refused save.
 */
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import type { ModelSelection } from '../../engine/records/types';
import { makeBot, settle } from '../../shell/engineState/testEngine';
import { makeInstance } from '../testing/makeInstance';
import { option, renderWithModels } from '../testing/renderWithModels';
import { ModelFailoverModal } from './ModelFailoverModal';

const models = { default: '', options: ['one', 'two', 'three'].map((id) => option(id)) };
const account = makeInstance('a', 'Server', { models });
const choice = (model: string, values = {}): ModelSelection => ({
  instanceId: 'a',
  model,
  ...values,
});

const field = (name: string) => screen.getByLabelText<HTMLSelectElement>(name);
/**
 * The value is a selection key such as "a::two", or an empty string for the empty option.
 */
const choose = (name: string, value: string) =>
  fireEvent.change(field(name), { target: { value } });
/**
 * Waits inside act until the asynchronous save has settled, so that the assertions see the final
 * state.
 */
const save = () =>
  act(async () => {
    fireEvent.click(screen.getByRole('button', { name: 'Save models' }));
    await settle();
  });

function show(fallback: ModelSelection[]) {
  const bot = makeBot('bot', { modelSelection: choice('one', { effort: 'high' }), fallback });
  const setFallback = vi.fn();
  const modal = <ModelFailoverModal bot={bot} onClose={vi.fn()} />;
  return { ...renderWithModels(modal, [bot], [account], { setFallback }), setFallback };
}
const moreIsOpen = () => document.querySelector('details')?.open;

// Without this, fields of an earlier test would stay in the document and the label queries would
// find duplicates.
afterEach(cleanup);

it('closes gaps between the backups and keeps their effort levels', async () => {
  const { saved, setFallback } = show([choice('one'), choice('two', { effort: 'low' })]);
  expect(moreIsOpen()).toBe(false);
  // Emptying the first place moves "two" up from the second, so the fifth field then adds its
  // model as the second backup.
  choose('Backup 1', '');
  expect([field('Backup 1').value, field('Backup 2').value]).toEqual(['a::two', '']);
  choose('Backup 5', 'a::three');
  await save();
  // The main model was not touched, yet it is saved with its effort level.
  expect(saved).toEqual([choice('one', { effort: 'high' })]);
  expect(setFallback).toHaveBeenCalledWith('bot', [
    choice('two', { effort: 'low' }),
    choice('three'),
  ]);
  expect(screen.getByRole('status').textContent).toBe('Changes saved');
  // Any new edit must remove the success message, as it no longer describes what is on screen.
  choose('Primary model', 'a::two');
  expect(screen.queryByRole('status')).toBeNull();
});

it('keeps a disconnected backup with a notice until it is replaced', async () => {
  // No account has the id "gone", so the field shows the empty option and a notice, while the
  // chain still holds the entry.
  const lost = { instanceId: 'gone', model: 'old' };
  const { setFallback } = show([lost, choice('one'), choice('two')]);
  expect(moreIsOpen()).toBe(true);
  expect(field('Backup 1').value).toBe('');
  expect(screen.getByText(/gone · old — not connected/)).toBeTruthy();
  await save();
  expect(setFallback).toHaveBeenCalledWith('bot', [lost, choice('one'), choice('two')]);
  choose('Backup 1', 'a::three');
  expect(screen.queryByText(/not connected/)).toBeNull();
  await save();
  const replaced = [choice('three'), choice('one'), choice('two')];
  expect(setFallback).toHaveBeenLastCalledWith('bot', replaced);
});

it('keeps a primary model that was changed elsewhere while the backups were edited', async () => {
  const { saved, setFallback, engine } = show([]);
  choose('Backup 1', 'a::three');
  // Changes the main model in the engine while the modal is open with an unsaved backup. The save
  // must send "two", not the "one" it was opened with.
  const bots = engine.state.get().bots.map((bot) => ({ ...bot, modelSelection: choice('two') }));
  act(() => engine.set({ bots }));
  await save();
  expect(saved).toEqual([choice('two')]);
  expect(setFallback).toHaveBeenCalledWith('bot', [choice('three')]);
});

it('saves no backups when the engine refuses the primary model', async () => {
  const { accept, setFallback } = show([]);
  accept.mockResolvedValueOnce(false);
  await save();
  expect(screen.getByRole('alert').textContent).toContain('State changed');
  // The main model is saved first, and its refusal must stop the backups from being sent.
  expect(setFallback).not.toHaveBeenCalled();
});
