/*
 * Tests the grid of bots through what a user sees and clicks, against a fake engine. The callbacks
 * and the selectThread mock write to one shared list, calls, so a test can check both what
 * happened and in which order. The expected texts are the English translations.
 */
import { cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Bot } from '../../../engine/records/types';
import { makeInstance } from '../../../models/testing/makeInstance';
import { makeBot, makeMessage, makeThread } from '../../../shell/engineState/testEngine';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../../shell/stores/testing/fakes';
import { BotsGrid } from './BotsGrid';

const calls: string[] = [];
/**
 * Records the thread id alone, so an opened thread appears in calls as, for example, "notes".
 */
const selectThread = vi.fn((_bot: string, thread: string) => calls.push(thread));
/**
 * One instance for each state that the model setting tells apart: ready, signed out and not
 * available.
 */
const instances = [
  makeInstance('home', 'Home'),
  makeInstance('work', 'Work', { authenticated: false }),
  makeInstance('gone', 'Gone', { available: false }),
];

/**
 * Replaces selectThread in the engine's state with the recording mock; the rest of the fake engine
 * stays as it is.
 */
function open(bots: Bot[]) {
  const engine = fakeEngine({ bots, instances });
  const callbacks = {
    onConnectAI: () => calls.push('settings'),
    onCreate: () => calls.push('create'),
  };
  render(
    inWorkspace(<BotsGrid onOpenChat={() => calls.push('chat')} />, {
      engine: { ...engine.state, selectThread },
      callbacks,
    }),
  );
}

const selection = (instanceId: string) => ({ instanceId, model: 'm' });
const cards = () => screen.getAllByRole('article');

beforeEach(() => {
  localStorage.clear();
  // Emptied in place, because the callbacks hold on to this same array.
  calls.length = 0;
});
afterEach(cleanup);

it('lists the threads of a bot, the main one first and without archived ones', () => {
  const tasks = [
    makeThread('a-main', { title: 'Main' }),
    makeThread('trip', { busy: true }),
    makeThread('old', { archivedAt: 1 }),
    makeThread('notes'),
  ];
  open([makeBot('a', { tasks, messages: [makeMessage('m', 1)] }), makeBot('b')]);
  const rows = (card?: HTMLElement) =>
    [...(card?.querySelectorAll('.thread-row') ?? [])].map((row) => row.textContent);
  // Bot a has one message, which its main row counts. The archived thread "old" is missing, and
  // the busy "trip" shows that it is working. Bot b has nothing but its main chat.
  expect(cards().map(rows)).toEqual([
    ['Main chat1 message loaded', 'tripWorking', 'notesOpen thread'],
    ['Main chatOpen thread'],
  ]);
  fireEvent.click(screen.getByRole('button', { name: /^notes/ }));
  // The thread has to be selected before the chat is shown, so the order is part of the check.
  expect(calls).toEqual(['notes', 'chat']);
});

it('shows for each bot whether the model of its main chat is ready', async () => {
  // Bot a itself selects "work", but its main thread selects "home". The expected text "Home ·
  // Done" proves that the thread's selection wins.
  const tasks = [makeThread('a-main', { modelSelection: selection('home') })];
  open([
    makeBot('a', { tasks, modelSelection: selection('work') }),
    makeBot('b', { modelSelection: selection('work') }),
    makeBot('c', { modelSelection: selection('gone') }),
    makeBot('d'),
  ]);
  const texts = ['Home · Done', 'Work · Sign-in required', 'Gone · Setup required'];
  // The index pairs each text with the card at the same place. The fourth text belongs to bot d,
  // which has no model selection.
  for (const [place, text] of [...texts, 'No model selected · Set up'].entries()) {
    const card = within(cards()[place] as HTMLElement);
    // The button may appear after the first render, so the test waits for it with findByRole.
    fireEvent.click(await card.findByRole('button', { name: text }));
  }
  expect(calls).toEqual(['settings', 'settings', 'settings', 'settings']);
});

it('opens the dialog for the shape and colour of a bot', () => {
  open([makeBot('a', { name: 'Ada' })]);
  fireEvent.click(screen.getByRole('button', { name: 'Change shape and color for Ada' }));
  expect(screen.getByText('Assistant shape and color')).toBeTruthy();
});

it('offers to create the first bot', () => {
  open([]);
  fireEvent.click(screen.getByRole('button', { name: 'Create assistant' }));
  expect(calls).toEqual(['create']);
});
