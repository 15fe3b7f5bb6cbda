/*
 * Checks both ways in which the activity button of `HomeTools` can work: through the page event,
 * and through a control found in the document. Fake timers run the delayed step at once, so each
 * press is complete before its assertions.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { onPageEvent } from '../../../engine/pageEvents';
import { inWorkspace } from '../../screens/testing/inWorkspace';
import { HomeTools } from './HomeTools';

it('opens the activity with the button of the chat, or else in the panel', () => {
  const onBeforeOpen = vi.fn();
  vi.useFakeTimers();
  const onPanel = vi.fn();
  const stop = onPageEvent('tolva:open-activity-590', onPanel);
  const press = () => {
    render(inWorkspace(<HomeTools hasChat onBeforeOpen={onBeforeOpen} />));
    fireEvent.click(screen.getByRole('button', { name: 'Chat activity' }));
    vi.runAllTimers();
    cleanup();
  };
  press();
  expect(onPanel).toHaveBeenCalledOnce();
  stop();
  // The first press has already called this mock, so the check in the second half would otherwise
  // count two calls.
  onBeforeOpen.mockClear();

  const control = document.body.appendChild(document.createElement('i'));
  // Becomes the attribute `data-chat-activity579`, which `HomeTools` searches for.
  control.dataset.chatActivity579 = '';
  // The assertion sits inside the handler to prove the order: the sheet must have been told to
  // close before the control is clicked.
  control.onclick = vi.fn(() => expect(onBeforeOpen).toHaveBeenCalledOnce());
  press();
  expect(control.onclick).toHaveBeenCalledOnce();
  control.remove();
  vi.useRealTimers();
});
