/*
 * Tests the form for a bot's name and instructions, from loading through saving to conflicts with
 * the server. Each test opens the form with mocked engine calls, types into the fields and then
 * checks which patch was sent, if any. Changing what getInstructions returns after opening plays
 * the part of an edit made elsewhere.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { EngineClient } from '../../../engine/client/EngineClient';
import { mockEngineCalls } from '../../../engine/client/testing/mockEngineCalls';
import type { Bot } from '../../../engine/records/types';
import { makeBot } from '../../../shell/engineState/testEngine';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../../shell/stores/testing/fakes';
import { BotInstructions } from './BotInstructions';

afterEach(cleanup);

/**
 * By default, saving succeeds and the server holds "Be brief.". A test passes its own mocks to
 * make saving fail or to change the server's text later.
 */
async function open(
  bot: Bot,
  patchBot = vi.fn(async () => ({})),
  getInstructions = vi.fn(async () => 'Be brief.'),
) {
  const calls = { getInstructions, patchBot };
  const engine = Object.assign(fakeEngine({ bots: [bot] }).state, {
    api: mockEngineCalls(new EngineClient(), calls),
    refreshBots: vi.fn(),
  });
  render(inWorkspace(<BotInstructions bot={bot} />, { engine }));
  // Lets the mocked loading finish inside act, so the fields are filled before a test touches
  // them.
  await act(async () => {});
  return patchBot;
}

const instructions = () =>
  screen.getByRole<HTMLTextAreaElement>('textbox', { name: /^Instructions for/ });
const type = (field: HTMLElement, value: string) => fireEvent.change(field, { target: { value } });
const save = () =>
  act(async () => {
    fireEvent.click(screen.getByRole('button', { name: 'Save' }));
  });

it('sends only the changed fields, and not a name that is merely displayed differently', async () => {
  // The displayed name differs from rawName. A form that compared the two would take the name for
  // an edit and send it along.
  const patchBot = await open(makeBot('a', { name: 'Scout', rawName: 'Scout  (old)' }));
  expect(instructions().value).toBe('Be brief.');
  type(instructions(), 'Be kind.');
  await save();
  expect(patchBot).toHaveBeenCalledExactlyOnceWith('a', { instructions: 'Be kind.' });
  // After a successful save the typed text is the new baseline, so nothing is left to save.
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Save' }).disabled).toBe(true);
});

it('keeps the input after saving has failed and the window was closed', async () => {
  const refused = vi.fn(async () => Promise.reject(new Error('cut')));
  const main = makeBot('main', { isDefault: true });
  await open(main, refused);
  // The main bot cannot be renamed, so its form has no name field.
  expect(screen.queryByRole('textbox', { name: 'Name' })).toBeNull();
  type(instructions(), 'Be kind.');
  await save();
  expect(screen.getByRole('alert')).toBeTruthy();
  cleanup();
  // Opens the form anew while the server still returns "Be brief.", so "Be kind." can come from
  // nowhere but the kept input.
  await open(main);
  expect(instructions().value).toBe('Be kind.');
});

it('lets the user choose if the instructions were also changed elsewhere', async () => {
  const getInstructions = vi.fn(async () => 'Be brief.');
  // Passing undefined selects the default patchBot, which would accept the save.
  const patchBot = await open(makeBot('b', { name: 'Scout' }), undefined, getInstructions);
  type(instructions(), 'Be kind.');
  type(screen.getByRole('textbox', { name: 'Name' }), 'Scout II');
  // Now three texts differ: "Be brief." was loaded, "Be kind." was typed and "Be quick." is on the
  // server. Saving must notice this and send nothing yet.
  getInstructions.mockResolvedValue('Be quick.');
  await save();
  expect(patchBot).not.toHaveBeenCalled();
  const press = (name: string) =>
    act(async () => void fireEvent.click(screen.getByRole('button', { name })));
  expect(screen.getByRole('region', { name: 'Server version' }).textContent).toContain('Be quick.');
  await press('Save mine over it');
  // The confirmed save carries the name too, although the conflict concerned the instructions
  // alone.
  expect(patchBot).toHaveBeenLastCalledWith('b', { name: 'Scout II', instructions: 'Be kind.' });

  type(instructions(), 'Be bold.');
  getInstructions.mockResolvedValue('Be calm.');
  await save();
  await press('Use server version');
  expect(instructions().value).toBe('Be calm.');
  // Still the one call from the first conflict: taking over the server's text needs no request.
  expect(patchBot).toHaveBeenCalledOnce();
});
