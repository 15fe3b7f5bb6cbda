/*
 * Tests the parts of the pill together: the short texts, the effective model, the pill with its
 * panel, the phone sheet and the single-list picker. The accounts at the top are shared by the
 * tests and differ in just what the cases need: levels, sign-in and an empty model list. The
 * component tests render with a test engine whose saved list records accepted selections, so most
 * of them check both the screen and what was stored.
 */
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { ModelSelection } from '../../engine/records/types';
import { sharedBotsKey } from '../../engine/sharedBots';
import { makeBot, makeThread, settle } from '../../shell/engineState/testEngine';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { makeInstance } from '../testing/makeInstance';
import { option, renderWithModels } from '../testing/renderWithModels';
import { BotModelPicker } from './BotModelPicker';
import { MobileModelSheet } from './MobileModelSheet';
import { ModelPill } from './ModelPill';
import { getPillTexts } from './pillTexts';
import { getEffectiveModel } from './threadModel';

const effort = { efforts: ['low', 'high'] };
/**
 * One model with levels and one without, so that both ways through the choosers can be taken.
 */
const home = makeInstance('home', 'Codex Home', {
  models: { default: 'gpt', options: [option('gpt', effort), option('mini')] },
});
/**
 * Offers 'gpt' as well, but not as the default, which shows whether a change of account keeps the
 * model.
 */
const work = makeInstance('work', 'Codex Work', {
  models: { default: 'pro', options: [option('pro'), option('gpt', effort)] },
});
/**
 * Known but not signed in: its models stay out of the ready list, and a selection that uses it
 * counts as unready.
 */
const off = makeInstance('off', 'Codex Off', { authenticated: false });
/**
 * Signed in but without models, so choosing it cannot produce a selection.
 */
const empty = makeInstance('empty', 'Empty', { models: { default: '', options: [] } });

/**
 * The wait belongs inside act, because a save finishes after the click event has returned.
 */
const click = (element: HTMLElement) =>
  act(async () => {
    fireEvent.click(element);
    await settle();
  });

// Records of shared bots live in localStorage, and one left behind would turn bot 'a' into a
// shared bot in the next test.
beforeEach(() => localStorage.clear());
afterEach(cleanup);

// With one account the pill omits its name; with two it comes first. A missing effort reads
// 'Default' if the model has levels, and a selection with an unknown account shows a shortened
// model name and no level.
it.each([
  [[home], { instanceId: 'home', model: 'gpt', effort: 'high' }, 'gpt · High'],
  [[home, work], { instanceId: 'home', model: 'gpt' }, 'Codex Home · gpt · Default'],
  [[home], { instanceId: 'gone', model: 'Google X' }, 'X'],
  [[home], undefined, 'No model selected'],
])('shortens the selected model for the pill', (instances, selection, text) => {
  const { account, name, level } = getPillTexts(instances, selection, null);
  // Empty parts are dropped before joining, so the expected text has no stray separators.
  expect([account, name, level].filter(Boolean).join(' · ')).toBe(text);
});

it('uses the model of the bot in a thread without its own model', () => {
  const own = { instanceId: 'work', model: 'pro' };
  // Thread 'one' has its own model and keeps it; 'two' has none and takes the one of the bot.
  const tasks = [makeThread('one', { modelSelection: own }), makeThread('two')];
  const bot = makeBot('a', { modelSelection: { instanceId: 'home', model: 'gpt' }, tasks });
  expect([getEffectiveModel(bot, 'one'), getEffectiveModel(bot, 'two')]).toEqual([
    own,
    bot.modelSelection,
  ]);
});

it('opens the model chooser from the pill and restores the focus', async () => {
  // The panel form needs a wide window.
  vi.stubGlobal('innerWidth', 1280);
  const onConnect = vi.fn();
  const pill = <ModelPill botId="a" threadId="a-main" onConnect={onConnect} />;
  // Points to the account that is not signed in, so the pill starts with its status button.
  const modelSelection = { instanceId: 'off', model: 'gpt' };
  const { saved } = renderWithModels(pill, [makeBot('a', { modelSelection })], [home, off]);
  await click(screen.getByRole('button', { name: 'Sign-in required' }));
  expect(onConnect).toHaveBeenCalledOnce();

  const trigger = screen.getByRole('button', { name: 'Model: gpt. Change' });
  await click(trigger);
  // Waits for the lazily loaded panel.
  expect(await screen.findByRole('dialog', { name: 'Choose model: a' })).toBeTruthy();
  // Offered by 'home' alone, so this choice also moves the selection away from the account that
  // needs a sign-in.
  await click(screen.getByRole('radio', { name: 'mini' }));
  expect(saved).toEqual([{ instanceId: 'home', model: 'mini' }]);
  // Sent to the focused element, from where the key event bubbles up as it would in a browser.
  fireEvent.keyDown(document.activeElement ?? document.body, { key: 'Escape' });
  expect(screen.queryByRole('dialog')).toBeNull();
  expect(document.activeElement).toBe(trigger);
  // Gone because the saved account is ready, not because the panel was closed.
  expect(screen.queryByRole('button', { name: 'Sign-in required' })).toBeNull();
  vi.unstubAllGlobals();
});

const onClose = vi.fn();
const onEditAll = vi.fn();
/**
 * Passes the live bot of the store to the sheet; a save therefore shows up in its rows, as it does
 * in the app.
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
/**
 * A function instead of a stored element, since the rows are removed and created again when the
 * view changes.
 */
const row = (name: string | RegExp) => screen.getByRole('button', { name });

it('changes the account and the effort level in the sheet', async () => {
  const modelSelection: ModelSelection = { instanceId: 'home', model: 'gpt', effort: 'high' };
  const bot = makeBot('a', { modelSelection, fallback: [modelSelection] });
  const { saved, accept, engine } = renderWithModels(<Sheet />, [bot], [home, work, empty]);
  await click(row(/^Backup \(1..5\)/));
  expect(onEditAll).toHaveBeenCalledOnce();
  // Changes only the effort; the account and the model stay as they were.
  await click(screen.getByRole('radio', { name: 'Low' }));

  await click(row(/^AI \/ Subscription/));
  // Leads to the message without a call to save, and the list remains open.
  await click(screen.getByRole('radio', { name: /^Empty/ }));
  expect(screen.getByRole('alert').textContent).toBe('No models match');
  // Applies to one save only, so the same click succeeds the second time.
  accept.mockResolvedValueOnce(false);
  await click(screen.getByRole('radio', { name: /^Codex Work/ }));
  expect(screen.getByRole('alert').textContent).toContain('did not save');
  await click(screen.getByRole('radio', { name: /^Codex Work/ }));
  // The row exists only in the overview, so finding it also proves that the sheet went back.
  expect(row(/^AI \/ Subscription/).textContent).toContain('Codex Work');

  await click(row(/^AI \/ Subscription/));
  await click(screen.getByRole('radio', { name: /^Codex Work/ }));
  // Of four clicks on accounts and one on a level, two were stored: the empty account, the refused
  // save and the repeated choice leave no entry.
  expect(saved).toEqual([
    { instanceId: 'home', model: 'gpt', effort: 'low' },
    { instanceId: 'work', model: 'gpt', effort: 'low' },
  ]);
  // The refresh follows accepted saves only, hence two calls.
  expect(engine.refreshAll).toHaveBeenCalledTimes(2);
});

it('asks for a level if the chosen model has levels, and otherwise goes back', async () => {
  const bot = makeBot('a', { modelSelection: { instanceId: 'home', model: 'mini' } });
  renderWithModels(<Sheet />, [bot], [home]);
  await click(row(/^Model/));
  // The level radios appear in the same view, as the sheet does not go back for a model with
  // levels.
  await click(screen.getByRole('radio', { name: 'gpt' }));
  expect(screen.getByRole('radio', { name: 'High' })).toBeTruthy();
  await click(screen.getByRole('radio', { name: 'mini' }));
  expect(row(/^Model/).textContent).toContain('mini');
});

it('locks the account of a shared bot', () => {
  // The key in the record is the bot's id. The sponsor and the provider in it make up the text
  // checked below.
  localStorage.setItem(sharedBotsKey, '{"a":{"sponsor":"Ann","provider":"Claude"}}');
  const bot = makeBot('a', { modelSelection: { instanceId: 'sponsor:x', model: 'theirs' } });
  renderWithModels(<Sheet />, [bot], [home]);
  expect(screen.getByText('Claude · from Ann')).toBeTruthy();
  // The account row is still shown, but it is not a button, and the backup row is missing.
  expect(screen.queryByRole('button', { name: /Subscription|Backup/ })).toBeNull();
});

it('lists every ready model of a bot, and keeps showing an unavailable one', async () => {
  const onConnect = vi.fn();
  const picker = (threadId: string) => (
    <BotModelPicker botId="a" threadId={threadId} onConnect={onConnect} />
  );
  // No instance has this id, so the first option is built from the selection alone.
  const modelSelection = { instanceId: 'gone', model: 'old', effort: 'high' };
  const bots = [makeBot('a', { modelSelection, tasks: [makeThread('a-2')] })];
  const { saved, unmount } = renderWithModels(picker('a-main'), bots, [home, off]);
  const select = () => screen.getByRole<HTMLSelectElement>('combobox', { name: 'Model for a' });
  const choose = (value: string) =>
    act(async () => {
      // Changes the select to a raw option value, which is the key that the picker looks up.
      fireEvent.change(select(), { target: { value } });
      await settle();
    });
  const shown = () => [...select().options].map((one) => one.textContent);
  // The models of 'off' are absent because the account is not signed in.
  expect(shown()).toEqual([
    'gone · old · sign-in required',
    'Codex Home · gpt',
    'Codex Home · mini',
    'Connect or manage AI…',
  ]);
  await choose('connect');
  expect(onConnect).toHaveBeenCalledOnce();
  // The value joins the account and the model with '::'.
  await choose('home::gpt');
  expect(saved).toEqual([{ instanceId: 'home', model: 'gpt' }]);
  // The entry for the old choice has gone: two models and the connect entry remain.
  expect(shown()).toHaveLength(3);
  // Removes the first picker, so that the next query finds a single select.
  unmount();

  renderWithModels(picker('a-2'), bots, [home]);
  // Thread 'a-2' has no model of its own, so the placeholder names the model of the bot instead.
  expect(select().selectedOptions[0]?.textContent).toBe('Same as bot: old');
});
