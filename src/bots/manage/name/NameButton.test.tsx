/*
 * Renders the bot name with a fake engine and a mocked patch call, and drives it through DOM
 * events. The tests follow the focus between button and field as well as the requests, since the
 * two elements replace each other.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { EngineClient } from '../../../engine/client/EngineClient';
import { mockEngineCalls } from '../../../engine/client/testing/mockEngineCalls';
import type { Bot } from '../../../engine/records/types';
import { makeBot } from '../../../shell/engineState/testEngine';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../../shell/stores/testing/fakes';
import { BotName } from './BotName';

afterEach(cleanup);

function show(bot: Bot, patchBot = vi.fn(async () => ({}))) {
  const engine = Object.assign(fakeEngine({ bots: [bot] }).state, {
    api: mockEngineCalls(new EngineClient(), { patchBot }),
  });
  render(inWorkspace(<BotName bot={bot} />, { engine }));
  return { engine, patchBot };
}

const field = () => screen.getByRole<HTMLInputElement>('textbox', { name: 'Name' });
/**
 * The accessible name joins the bot's name and the label of the pencil icon.
 */
const nameButton = () => screen.getByRole('button', { name: 'Scout Rename' });

it('renames a bot in place, and keeps the input after an error', async () => {
  const patchBot = vi.fn(async () => ({}));
  // Only the first call fails. The second one falls back to the resolving implementation.
  patchBot.mockRejectedValueOnce(new Error('cut'));
  const { engine } = show(makeBot('a', { name: 'Scout' }), patchBot);
  fireEvent.click(nameButton());
  expect(document.activeElement).toBe(field());
  fireEvent.change(field(), { target: { value: ' Mila ' } });
  // The async `act` waits for the patch promise, so the assertions see the state after it settles.
  const save = () => act(async () => void fireEvent.submit(field()));
  await save();
  expect(screen.getByRole('alert')).toBeTruthy();
  expect(field().value).toBe(' Mila ');
  await save();
  // The field keeps the spaces of ' Mila ', but the request carries the trimmed name.
  expect(patchBot).toHaveBeenLastCalledWith('a', { name: 'Mila' });
  // Two submits lead to one refresh, because the failed patch never reaches it.
  expect(engine.refreshBots).toHaveBeenCalledOnce();
  // The `bot` prop does not change in this test, so the button still reads Scout.
  expect(document.activeElement).toBe(nameButton());
});

it('Escape cancels the renaming and leaves the surrounding window open', () => {
  const { patchBot } = show(makeBot('a', { name: 'Scout' }));
  fireEvent.click(nameButton());
  // `fireEvent` returns false when a handler has called `preventDefault()`.
  expect(fireEvent.keyDown(field(), { key: 'Escape' })).toBe(false);
  expect(document.activeElement).toBe(nameButton());
  expect(patchBot).not.toHaveBeenCalled();
});

it('the main bot cannot be renamed', () => {
  show(makeBot('a', { name: 'Tolva', isDefault: true }));
  expect(screen.getByRole('heading', { name: 'Tolva' })).toBeTruthy();
  expect(screen.queryByRole('button')).toBeNull();
});
