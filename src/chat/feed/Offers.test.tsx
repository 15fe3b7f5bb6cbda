/*
 * Checks that a suggested question stays available as a draft when sending it reports failure.
 */
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { chatPartsFor, engineWith, renderInChat } from '../testing/testChat';
import { QuickActions } from './Offers';

afterEach(cleanup);

it('leaves a first question that did not go out in the text field', async () => {
  const parts = chatPartsFor(await engineWith([]));
  // Resolving to false stands for a question that was not sent.
  const quickSend = vi.spyOn(parts.sending, 'quickSend').mockResolvedValue(false);
  renderInChat(<QuickActions intro={false} />, parts);
  const question = 'What are my bots doing right now?';
  fireEvent.click(await screen.findByRole('button', { name: question }));
  expect(quickSend).toHaveBeenCalledWith(question);
  // Compares all drafts, so a second draft in another thread would fail too.
  await vi.waitFor(() => expect(Object.values(parts.composer.get().drafts)).toEqual([question]));
});
