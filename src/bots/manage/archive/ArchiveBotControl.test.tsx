/*
 * Checks the control that archives a bot, rendered in a workspace with a fake engine whose archive
 * request is a mock. The tests follow the path from the first button through the confirmation to
 * the request, including a failure and a second try. They also cover two bots that cannot be
 * archived: the main bot, which can only be hidden, and the Chief of Staff.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { EngineError } from '../../../engine/errors';
import { loadAllTexts } from '../../../i18n/loadTexts';
import { makeBot } from '../../../shell/engineState/testEngine';
import type { EngineState } from '../../../shell/engineState/types';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../../shell/stores/testing/fakes';
import { ArchiveBotControl } from './ArchiveBotControl';

beforeEach(async () => {
  // The tests find buttons and messages by their English texts, so the translations must be loaded
  // before anything renders.
  localStorage.clear();
  await loadAllTexts();
});
afterEach(cleanup);

/**
 * Returns the mock along with the engine, so a test can make a single request fail. By default the
 * request succeeds.
 */
function setUp() {
  const { state } = fakeEngine({ bots: [], archivedBots: [], archiveBusy676: null });
  const archiveBot676 = vi.fn<EngineState['archiveBot676']>(async () => {});
  return { engine: { ...state, archiveBot676 } as EngineState, archiveBot676 };
}

/**
 * A string must match the whole name, so `Archive` finds the confirming button and not the one
 * that begins with "Archive bot".
 */
const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }));
const button = (name: string | RegExp) => screen.getByRole<HTMLButtonElement>('button', { name });

it('archives a bot after a confirmation, and shows why this failed', async () => {
  const { engine, archiveBot676 } = setUp();
  const onArchived = vi.fn();
  const bot = makeBot('mira', { name: 'Mira' });
  render(inWorkspace(<ArchiveBotControl bot={bot} onArchived={onArchived} />, { engine }));
  // Only the first request fails. The 404 must appear as a text about the bot being gone, not as
  // the engine's "No.".
  archiveBot676.mockRejectedValueOnce(new EngineError('No.', 404));
  press(/^Archive bot/);
  expect(document.activeElement).toBe(button('Archive'));
  press('Archive');
  expect((await screen.findByRole('alert')).textContent).toMatch(/no longer/);
  expect(onArchived).not.toHaveBeenCalled();
  // The confirmation stays open after the failure, so the same button repeats the request. After
  // the success the first button is back.
  press('Archive');
  await waitFor(() => expect(onArchived).toHaveBeenCalledOnce());
  expect(button(/^Archive bot/)).toBeTruthy();
});

it('the main bot cannot be archived, only hidden from the list on this device', () => {
  const { engine } = setUp();
  const main = makeBot('main', { isDefault: true });
  const { container } = render(inWorkspace(<ArchiveBotControl bot={main} />, { engine }));
  const locked = container.querySelector<HTMLElement>('[data-archive676-locked]');
  expect(locked?.dataset.archive676Refusal).toBe("The main Tolva can't be archived");
  const listener = vi.fn();
  // Hiding goes through a window event and not through the engine. Its detail says whether the
  // main bot is shown, so hiding sends `false`.
  window.addEventListener('tolva:seq60-show-main-bot', ({ detail }: CustomEventInit) =>
    listener(detail),
  );
  press('Hide from the list');
  expect(listener).toHaveBeenCalledExactlyOnceWith(false);
});

it('the Chief of Staff cannot be archived, and the reason is shown', () => {
  const { engine } = setUp();
  const bot = makeBot('chief', { chiefOfStaff: true });
  render(inWorkspace(<ArchiveBotControl bot={bot} />, { engine }));
  // The reason is part of the button's accessible name. The optional space allows for label and
  // reason being joined with or without a gap.
  expect(button(/^Archive bot ?Choose another Chief of Staff first/).disabled).toBe(true);
});
