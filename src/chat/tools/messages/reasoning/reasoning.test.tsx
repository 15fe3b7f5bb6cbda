import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { I18nProvider } from '../../../../i18n/I18nProvider';
import { ChatContext } from '../../../screen/ChatParts';
import { chatPartsFor, engineWith, renderInChat } from '../../../testing/testChat';
import { ReasoningBlock } from '../ReasoningBlock';
import { StoppedAnswer } from '../StoppedAnswer';

afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

it('counts while the bot thinks, then folds away', async () => {
  const parts = chatPartsFor(await engineWith([]));
  vi.useFakeTimers({ now: 10_000 });
  const entry = { text: 'Hm', startedAt: 8_000 };
  const { rerender } = renderInChat(<ReasoningBlock entry={entry} live />, parts);
  const toggle = () => screen.getByRole('button', { name: /Reasoning/ });
  expect(toggle().textContent).toContain('Thinking… 2s');
  expect(toggle().getAttribute('aria-expanded')).toBe('true');
  act(() => vi.advanceTimersByTime(3000));
  expect(toggle().textContent).toContain('Thinking… 5s');
  rerender(
    <I18nProvider>
      <ChatContext value={parts}>
        <ReasoningBlock entry={{ ...entry, endedAt: 18_400 }} live />
      </ChatContext>
    </I18nProvider>,
  );
  expect(toggle().textContent).toContain('Thought for 10s');
  expect(toggle().getAttribute('aria-expanded')).toBe('false');
  fireEvent.click(toggle());
  expect(toggle().getAttribute('aria-expanded')).toBe('true');
});

it('offers to go on with a stopped answer as long as that is possible', async () => {
  const parts = chatPartsFor(await engineWith([]));
  const partial = { id: 'stopped-seq65-1', threadId: 't', text: 'Half a', at: 1 };
  const onContinue = vi.fn();
  const show = (canContinue: boolean) =>
    renderInChat(
      <StoppedAnswer
        partial={partial}
        mark={null}
        author="Mira"
        canContinue={canContinue}
        onContinue={onContinue}
      />,
      parts,
    );
  show(true);
  expect(screen.getByRole('status').textContent).toBe('Stopped');
  fireEvent.click(screen.getByRole('button', { name: 'Continue' }));
  expect(onContinue).toHaveBeenCalledOnce();
  cleanup();
  show(false);
  expect(screen.queryByRole('button', { name: 'Continue' })).toBeNull();
});
