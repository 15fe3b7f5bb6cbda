/*
 * Tests the "New chat" row of the phone's thread sheet against a fake engine, first with a failed
 * attempt and then with two quick presses.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { connectedEngine } from '../../../shell/engineState/testEngine';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { pending } from '../../../shell/stores/testing/fakes';
import { MobileThreadsSheet } from './MobileThreadsSheet';

afterEach(cleanup);

it('creates one thread for two presses, and stays open when creating fails', async () => {
  const { engine, calls } = await connectedEngine();
  const onClose = vi.fn();
  const element = <MobileThreadsSheet onClose={onClose} />;
  render(inWorkspace(element, { engine }));
  const button = screen.getByRole('button', { name: 'New chat' });
  // An answer without a thread id must count as a failure: the sheet shows an alert and does not
  // close.
  calls.createThread.mockResolvedValueOnce(null);
  await act(async () => void fireEvent.click(button));
  expect(screen.getByRole('alert').textContent).toMatch(/^Could not complete the request/);
  expect(onClose).not.toHaveBeenCalled();

  // This promise stays open until the test resolves it, so the second press arrives while the
  // first request is still running.
  const answer = pending<string>();
  calls.createThread.mockReturnValueOnce(answer.promise);
  fireEvent.click(button);
  fireEvent.click(button);
  await act(async () => answer.resolve('a-2'));
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  // One call belongs to the failed attempt and one to the double press; a third would mean that
  // the second press was not ignored.
  expect(calls.createThread).toHaveBeenCalledTimes(2);
  expect(engine.get().selection).toEqual({ botId: 'a', threadId: 'a-2' });
});
