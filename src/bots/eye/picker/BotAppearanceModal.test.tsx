/*
 * Renders the appearance dialog inside a workspace whose engine has just a mocked
 * `saveAppearance`, then works it through the accessible names of its buttons. `open` builds a new
 * dialog with its own mocks for each test, and the promise that a test passes in decides how
 * saving ends. Together the tests pin that shape and colour change independently, and that the
 * dialog closes itself after a successful save but not after a failed one.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { EngineError } from '../../../engine/errors';
import type { Bot } from '../../../engine/records/types';
import type { EngineState } from '../../../shell/engineState/types';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { BotAppearanceModal } from './BotAppearanceModal';

// Without unmounting, the dialog of the previous test would stay in the document, and looking up a
// button by name would find two.
afterEach(cleanup);

const bot = { id: 'scout', name: 'Scout', color: 'chrome' } as Bot;

function open(saveAppearance: () => Promise<boolean>) {
  const onClose = vi.fn();
  const save = vi.fn(saveAppearance);
  const engine = { saveAppearance: save } as unknown as EngineState;
  render(
    inWorkspace(
      <BotAppearanceModal bot={bot} fallback={{ family: 'rose', variant: 14 }} onClose={onClose} />,
      { engine },
    ),
  );
  const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
  return { onClose, save, press };
}

const isPressed = (name: string) =>
  screen.getByRole('button', { name }).getAttribute('aria-pressed');

it('starts with the current look of the bot, and changes shape and colour separately', async () => {
  const { onClose, save, press } = open(async () => true);
  // The picker offers 12 shapes. The bot's variant is higher, so it has the name of one of them,
  // but that shape is not selected.
  expect(screen.getByText('Platinum · Eclipse')).toBeTruthy();
  // The name comes from 14 % 12 = 2, but a button counts as pressed when its index equals the
  // variant, and 2 is not 14.
  expect(isPressed('Eclipse')).toBe('false');

  press('Champagne');
  press('Save Tolva');
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  expect(save).toHaveBeenCalledWith('scout', { family: 'champagne', variant: 14 });

  // `onClose` is a mock, so the dialog is still mounted after saving and can be used further.
  press('Nova');
  expect(screen.getByText('Champagne · Nova')).toBeTruthy();
  expect(isPressed('Nova')).toBe('true');
});

it('stays open while it saves, and after saving has failed', async () => {
  // Replaced by the promise's resolver when the dialog calls the engine, so the test decides when
  // saving ends.
  let finish = (_isSaved: boolean) => {};
  const { onClose, press } = open(() => new Promise((resolve) => (finish = resolve)));
  press('Save Tolva');
  press('Close window');
  expect(onClose).not.toHaveBeenCalled();

  finish(false);
  const cancel = screen.getByRole<HTMLButtonElement>('button', { name: 'Cancel' });
  // The result arrives asynchronously. Cancel ignores clicks while it is disabled, so the test
  // waits before pressing it.
  await waitFor(() => expect(cancel.disabled).toBe(false));
  expect(onClose).not.toHaveBeenCalled();
  press('Cancel');
  expect(onClose).toHaveBeenCalledOnce();
});

it('shows the error when saving fails', async () => {
  const { onClose, press } = open(() => Promise.reject(new EngineError('', 429)));
  press('Save Tolva');
  expect((await screen.findByRole('alert')).textContent).toContain('Too many requests');
  expect(onClose).not.toHaveBeenCalled();
});
