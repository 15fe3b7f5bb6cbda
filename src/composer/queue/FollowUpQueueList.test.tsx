/*
 * Checks the queue list through its rendered buttons: that a running action locks out the others
 * until it settles, and which mode each steering button gets. The show helper renders one engine
 * item and one local item with mocked callbacks that a test can replace.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import type { QueuedFollowUp } from '../../shell/engineState/types';
import { FollowUpQueueList, type FollowUpQueueListProps } from './FollowUpQueueList';

const item = (queueId: string, where: 'engine' | 'local'): QueuedFollowUp => ({
  queueId,
  text: queueId,
  threadId: 't',
  botId: 'b',
  where,
});

function show(values: Partial<FollowUpQueueListProps>) {
  const props: FollowUpQueueListProps = {
    items: [item('one', 'engine'), item('two', 'local')],
    engineSteers: null,
    onSteer: vi.fn(async () => 'steered' as const),
    onEdit: vi.fn(async () => {}),
    onRemove: vi.fn(async () => true),
    ...values,
  };
  render(<FollowUpQueueList {...props} />, { wrapper: I18nProvider });
  return props;
}

afterEach(cleanup);

it('runs only one action at a time, and enables the buttons again after a failure', async () => {
  let fail = (_error: Error) => {};
  const onRemove = vi.fn(
    () =>
      new Promise<boolean>((_, reject) => {
        // Keeps the promise pending until the test rejects it, so the busy state can be inspected
        // in between.
        fail = reject;
      }),
  );
  const { onEdit } = show({ onRemove });
  const [remove] = screen.getAllByRole('button', { name: 'Remove from queue' });
  const [, edit] = screen.getAllByRole('button', { name: 'Edit message' });
  if (!remove || !edit) throw new Error('no buttons');
  // All three clicks share one act, so they arrive before the buttons are rendered as disabled.
  // Only the ref in the component can stop the second and third.
  act(() => {
    remove.click();
    remove.click();
    edit.click();
  });
  expect(onRemove).toHaveBeenCalledOnce();
  expect(screen.getAllByRole('button').every((button) => button.matches(':disabled'))).toBe(true);
  await act(async () => fail(new Error('gone')));
  fireEvent.click(edit);
  expect(onEdit).toHaveBeenCalledWith(item('two', 'local'));
  // Lets the edit promise settle inside act, because its completion updates state once more.
  await act(async () => {});
});

it.each([
  [null, ['steer', 'stop']],
  [true, ['steer', 'stop']],
  [false, ['stop', 'stop']],
])('if the engine supports steering (%s), the buttons are %j', (engineSteers, modes) => {
  // The second mode belongs to the local item and is 'stop' in every case. For the engine item,
  // null gives the same result as true.
  show({ engineSteers, showSteer: true });
  const buttons = document.querySelectorAll<HTMLElement>('[data-queue579-steer]');
  expect([...buttons].map((button) => button.dataset.queue579Steer)).toEqual(modes);
});
