/*
 * Drives the picker through its native select in two renders that start from the same bots: first
 * the main chat, where a model is picked and saved, then a second chat that has no model of its
 * own.
 */
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { makeBot, makeThread, settle } from '../../shell/engineState/testEngine';
import { makeInstance } from '../testing/makeInstance';
import { option, renderWithModels } from '../testing/renderWithModels';
import { BotModelPicker } from './BotModelPicker';

const effort = { efforts: ['low', 'high'] };
const home = makeInstance('home', 'Codex Home', {
  models: { default: 'gpt', options: [option('gpt', effort), option('mini')] },
});
const off = makeInstance('off', 'Codex Off', { authenticated: false });

beforeEach(() => localStorage.clear());
afterEach(cleanup);

it('lists every ready model of a bot, and keeps showing an unavailable one', async () => {
  const onConnect = vi.fn();
  const picker = (threadId: string) => (
    <BotModelPicker botId="a" threadId={threadId} onConnect={onConnect} />
  );
  // The account 'gone' is in neither list of instances below, so the option text has to come from
  // the stored ids.
  const modelSelection = { instanceId: 'gone', model: 'old', effort: 'high' };
  const bots = [makeBot('a', { modelSelection, tasks: [makeThread('a-2')] })];
  const { saved, unmount } = renderWithModels(picker('a-main'), bots, [home, off]);
  const select = () => screen.getByRole<HTMLSelectElement>('combobox', { name: 'Model for a' });
  const choose = (value: string) =>
    act(async () => {
      fireEvent.change(select(), { target: { value } });
      await settle();
    });
  const shown = () => [...select().options].map((one) => one.textContent);
  expect(shown()).toEqual([
    'gone · old · sign-in required',
    'Codex Home · gpt',
    'Codex Home · mini',
    'Connect or manage AI…',
  ]);
  // The connect entry only calls back; the single entry in saved further down shows that it stored
  // nothing.
  await choose('connect');
  expect(onConnect).toHaveBeenCalledOnce();
  await choose('home::gpt');
  // The effort 'high' of the old selection is not carried over to the new model.
  expect(saved).toEqual([{ instanceId: 'home', model: 'gpt' }]);
  // The selection now matches a ready model, so the extra entry for 'gone' disappears: two models
  // plus the connect entry make three.
  expect(shown()).toHaveLength(3);
  unmount();

  renderWithModels(picker('a-2'), bots, [home]);
  // This render starts from the original bots again, so the bot's model is 'old' and not the gpt
  // saved above.
  expect(select().selectedOptions[0]?.textContent).toBe('Same as bot: old');
});
