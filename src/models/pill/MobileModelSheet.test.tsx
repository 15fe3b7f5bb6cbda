/*
 * Runs the phone sheet against a test engine: changing the effort and the account, choosing a
 * model with and without levels, and the locked form for a shared bot. The wrapper Sheet feeds
 * saved selections back into the sheet, which the steps after a save rely on.
 */
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { ModelSelection } from '../../engine/records/types';
import { sharedBotsKey } from '../../engine/sharedBots';
import { makeBot, settle } from '../../shell/engineState/testEngine';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { makeInstance } from '../testing/makeInstance';
import { option, renderWithModels } from '../testing/renderWithModels';
import { MobileModelSheet } from './MobileModelSheet';

const effort = { efforts: ['low', 'high'] };
const home = makeInstance('home', 'Codex Home', {
  models: { default: 'gpt', options: [option('gpt', effort), option('mini')] },
});
/**
 * The default here is 'pro', while 'gpt' is also offered, so the test can tell a kept model from a
 * fall back to the default.
 */
const work = makeInstance('work', 'Codex Work', {
  models: { default: 'pro', options: [option('pro'), option('gpt', effort)] },
});
const empty = makeInstance('empty', 'Empty', { models: { default: '', options: [] } });

/**
 * Waits inside act, so that the updates after an asynchronous save are applied before the next
 * query.
 */
const click = (element: HTMLElement) =>
  act(async () => {
    fireEvent.click(element);
    await settle();
  });

beforeEach(() => localStorage.clear());
afterEach(cleanup);

const onClose = vi.fn();
/**
 * Not reset in this file; the check for a single call holds because one test alone clicks the
 * backup row.
 */
const onEditAll = vi.fn();
/**
 * Reads the bot from the store, because with a fixed prop the sheet would go on showing the first
 * selection after a save.
 */
function Sheet() {
  const { engine } = useWorkspace();
  const bot = useStore(engine, (state) => state.bots[0]);
  if (!bot) return null;
  return (
    <MobileModelSheet
      bot={bot}
      threadId="a-main"
      selection={bot.modelSelection ?? null}
      onClose={onClose}
      onEditAll={onEditAll}
    />
  );
}
const row = (name: string | RegExp) => screen.getByRole('button', { name });

it('changes the account and the effort level in the sheet', async () => {
  const modelSelection: ModelSelection = { instanceId: 'home', model: 'gpt', effort: 'high' };
  const bot = makeBot('a', { modelSelection, fallback: [modelSelection] });
  const { saved, accept, engine } = renderWithModels(<Sheet />, [bot], [home, work, empty]);
  await click(row(/^Backup \(1..5\)/));
  expect(onEditAll).toHaveBeenCalledOnce();
  await click(screen.getByRole('radio', { name: 'Low' }));

  await click(row(/^AI \/ Subscription/));
  // An account without models yields no selection, so the sheet shows an error, stays on the list
  // and saves nothing.
  await click(screen.getByRole('radio', { name: /^Empty/ }));
  expect(screen.getByRole('alert').textContent).toBe('No models match');
  // Refuses just the next save. The account list stays open with the error, which is why the
  // second click on the account works without opening the list again.
  accept.mockResolvedValueOnce(false);
  await click(screen.getByRole('radio', { name: /^Codex Work/ }));
  expect(screen.getByRole('alert').textContent).toContain('did not save');
  await click(screen.getByRole('radio', { name: /^Codex Work/ }));
  expect(row(/^AI \/ Subscription/).textContent).toContain('Codex Work');

  await click(row(/^AI \/ Subscription/));
  // Choosing the account that is already selected adds no third entry to saved.
  await click(screen.getByRole('radio', { name: /^Codex Work/ }));
  // The model and the effort survive the change of account: 'gpt' with 'low' is kept although the
  // default of the new account is 'pro'.
  expect(saved).toEqual([
    { instanceId: 'home', model: 'gpt', effort: 'low' },
    { instanceId: 'work', model: 'gpt', effort: 'low' },
  ]);
  // One refresh for each of the two accepted saves; the refused one adds none.
  expect(engine.refreshAll).toHaveBeenCalledTimes(2);
});

it('asks for a level if the chosen model has levels, and otherwise goes back', async () => {
  const bot = makeBot('a', { modelSelection: { instanceId: 'home', model: 'mini' } });
  renderWithModels(<Sheet />, [bot], [home]);
  await click(row(/^Model/));
  // 'gpt' has levels, so the view stays open and offers them. 'mini' has none, so choosing it
  // leads back to the rows of the first view.
  await click(screen.getByRole('radio', { name: 'gpt' }));
  expect(screen.getByRole('radio', { name: 'High' })).toBeTruthy();
  await click(screen.getByRole('radio', { name: 'mini' }));
  expect(row(/^Model/).textContent).toContain('mini');
});

it('locks the account of a shared bot', () => {
  // The record is stored under the bot's id 'a' and has to be there before the render.
  localStorage.setItem(sharedBotsKey, '{"a":{"sponsor":"Ann","provider":"Claude"}}');
  const bot = makeBot('a', { modelSelection: { instanceId: 'sponsor:x', model: 'theirs' } });
  renderWithModels(<Sheet />, [bot], [home]);
  expect(screen.getByText('Claude · from Ann')).toBeTruthy();
  // Neither the account row nor the backup row is offered as a button.
  expect(screen.queryByRole('button', { name: /Subscription|Backup/ })).toBeNull();
});
