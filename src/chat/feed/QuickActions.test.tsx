/*
 * Checks both effects of clicking a suggestion: the draft is extended at once, and the question
 * alone is submitted a moment later.
 */
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { createEngineWithMessages, makeChatParts, renderInChat } from '../testing/testChat';
import { QuickActions } from './QuickActions';

afterEach(cleanup);

it('sends a suggested question and puts it before the existing draft', async () => {
  const parts = makeChatParts(await createEngineWithMessages([]));
  // The replaced `submit` sends nothing and leaves the composer untouched, so the combined draft
  // can still be inspected after the click.
  const submit = vi.spyOn(parts.sending, 'submit').mockResolvedValue();
  const { threadId = '' } = parts.engine.get().selection ?? {};
  parts.composer.set({ drafts: { [threadId]: 'half a thought' } });
  renderInChat(<QuickActions intro={false} />, parts);
  const question = 'What are my bots doing right now?';
  fireEvent.click(await screen.findByRole('button', { name: question }));
  expect(parts.composer.get().drafts[threadId]).toBe(`${question}\n\nhalf a thought`);
  // Waits because the component submits from a timeout, after the click event has returned.
  await vi.waitFor(() =>
    expect(submit).toHaveBeenCalledWith(expect.objectContaining({ threadId, draft: question })),
  );
});
