/*
 * Checks that pressing a quick action passes on exactly the text that the button shows, once.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { loadAllTexts } from '../../../i18n/loadTexts';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { ChiefQuickActions } from './ChiefQuickActions';

beforeEach(async () => {
  localStorage.clear();
  await loadAllTexts();
});
afterEach(cleanup);

it('a quick action sends its label in the language of the page', () => {
  // Set before rendering, so that the button has its Russian label. That is also the source text
  // in the list of actions, so the test looks for it unchanged.
  localStorage.setItem('tolva.ui.lang', 'ru');
  const onSend = vi.fn();
  render(inWorkspace(<ChiefQuickActions botName="Tolva" onSend={onSend} intro={false} />));
  fireEvent.click(screen.getByRole('button', { name: 'Чем сейчас заняты мои боты?' }));
  expect(onSend).toHaveBeenCalledExactlyOnceWith('Чем сейчас заняты мои боты?');
  localStorage.removeItem('tolva.ui.lang');
});
