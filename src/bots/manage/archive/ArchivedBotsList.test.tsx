/*
 * Tests the list of archived bots against a fake engine whose actions are mocks. The first test
 * checks what each variant shows and that the expanded state is shared and stored. The second
 * walks through permanent deletion: rejected names, a request in flight, a failure and a
 * successful retry. The mocked actions don't touch the store, so the tests set the archived bots
 * and the busy id by hand.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { EngineError } from '../../../engine/errors';
import type { Bot } from '../../../engine/records/types';
import { loadAllTexts } from '../../../i18n/loadTexts';
import { makeBot } from '../../../shell/engineState/testEngine';
import type { EngineState } from '../../../shell/engineState/types';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { fakeEngine, pending } from '../../../shell/stores/testing/fakes';
import { ArchivedBotsList } from './ArchivedBotsList';

beforeEach(async () => {
  // The expanded flag is stored here, and a test that opens the list leaves it behind.
  localStorage.clear();
  await loadAllTexts();
});
afterEach(cleanup);

const ada = makeBot('ada', { name: 'Ada', hidden: true });
const chief = makeBot('chief', { name: 'Chief', hidden: true, chiefOfStaff: true });

/**
 * Returns the mocks next to the engine, so that a test can change their results and check their
 * calls. They are spread after the state and therefore win over actions of the same name.
 */
function setUp(archivedBots: Bot[] = []) {
  const { state, set } = fakeEngine({ bots: [], archivedBots, archiveBusy676: null });
  const actions = {
    archiveBot676: vi.fn<EngineState['archiveBot676']>(async () => {}),
    restoreBot676: vi.fn<EngineState['restoreBot676']>(async () => {}),
    deleteBotPermanently677: vi.fn<EngineState['deleteBotPermanently677']>(async () => {}),
  };
  return { engine: { ...state, ...actions } as EngineState, set, ...actions };
}

const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }));
const button = (name: string | RegExp) => screen.getByRole<HTMLButtonElement>('button', { name });

it('lists archived bots in the sidebar and the settings, and remembers an opened list', () => {
  const { engine, set } = setUp();
  const lists = inWorkspace(
    <>
      <ArchivedBotsList variant="sidebar" />
      <ArchivedBotsList variant="classic" />
      <ArchivedBotsList />
    </>,
    { engine },
  );
  const { container, rerender } = render(lists);
  // Gives one text per rendered section, such as 'settings 2'. A variant that renders nothing is
  // missing from the result, while a collapsed one counts 0.
  const rows = () =>
    [...container.querySelectorAll<HTMLElement>('.archive676')].map(
      (list) => `${list.dataset.archive676} ${list.querySelectorAll('li').length}`,
    );
  expect(rows()).toEqual(['settings 0']);
  expect(screen.getByText(/^Archive is empty/)).toBeTruthy();
  set({ archivedBots: [ada, chief] });
  rerender(lists);
  expect(rows()).toEqual(['sidebar 0', 'classic 0', 'settings 2']);
  // Takes the first of two toggles, the sidebar one. The classic list has to open as well, because
  // both read the same flag.
  fireEvent.click(screen.getAllByRole('button', { name: 'Bot archive (2)' })[0] as HTMLElement);
  expect(rows()).toEqual(['sidebar 2', 'classic 2', 'settings 2']);
  expect(localStorage.getItem('tolva-676-bot-archive-open')).toBe('1');
});

it('permanent deletion requires the exact name, which stays in the field after an error', async () => {
  const { engine, set, deleteBotPermanently677 } = setUp([ada, chief]);
  render(inWorkspace(<ArchivedBotsList />, { engine }));
  expect(screen.queryByRole('button', { name: 'Delete Chief forever' })).toBeNull();
  press('Delete Ada forever');
  press(/^Continue to delete/);
  const field = screen.getByLabelText<HTMLInputElement>(/^Type the exact bot name “Ada”/);
  expect(document.activeElement).toBe(field);
  // One name differs in case, the other by a trailing space. The submit event goes around the
  // disabled button, so the handler's own check must stop it.
  for (const typed of ['ada', 'Ada ']) {
    fireEvent.change(field, { target: { value: typed } });
    fireEvent.submit(field);
    expect(button('Delete forever').disabled).toBe(true);
  }
  fireEvent.change(field, { target: { value: 'Ada' } });
  const answer = pending<void>();
  deleteBotPermanently677.mockReturnValueOnce(answer.promise);
  fireEvent.submit(field);
  // Stands for the running request. It must block the other rows too and make the dialog ignore
  // the close button below.
  set({ archiveBusy676: 'ada' });
  await waitFor(() => expect(button('Restore Chief').disabled).toBe(true));
  press('Close window');
  set({ archiveBusy676: null });
  answer.reject(new EngineError('', 409, 'bot_busy'));
  expect((await screen.findByRole('alert')).textContent).toMatch(/^The bot is working right now/);
  expect(field.value).toBe('Ada');
  press('Delete forever');
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
  // Exactly the failed attempt and the retry: neither wrong name has reached the engine.
  expect(deleteBotPermanently677.mock.calls).toEqual([
    ['ada', 'Ada'],
    ['ada', 'Ada'],
  ]);
});
