/*
 * Checks how a formula moves from its TeX source to rendered HTML, with a fake renderer and fake
 * timers in place of the real ones. The tests cover the reuse of results, sources that are still
 * being typed, and the limit per message. Rendering is asynchronous, so a test has to flush
 * pending work before it looks for HTML.
 */
import { act, render } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { MathView } from './MathView';
import { renderMathSeq65 } from './math/renderMath';

// The mock replaces the whole module, so it also has to provide the error class for code that
// imports it.
vi.mock('./math/renderMath', () => ({
  WorkerLoadError: class extends Error {},
  renderMathSeq65: vi.fn(async (tex: string) => {
    // A source that ends with an open brace fails, like a formula that has arrived only in part.
    if (tex.endsWith('{')) throw new Error('Unfinished.');
    return `<i>${tex}</i>`;
  }),
}));

const element = (tex: string, display = false) => (
  <I18nProvider>
    <MathView tex={tex} display={display} />
  </I18nProvider>
);
/** Waits until all pending promises are resolved. */
const flushPending = () => act(() => vi.advanceTimersByTimeAsync(1));

beforeEach(() => {
  vi.useFakeTimers();
  // Clears the recorded calls but keeps the fake renderer, so the call count below starts at zero.
  vi.mocked(renderMathSeq65).mockClear();
});

it('shows the source until the formula is rendered, and reuses the result', async () => {
  const { container } = render(element('x^2', true));
  const formula = container.querySelector('[role="math"]') as HTMLElement;
  // Falls back to the attribute where the test DOM does not offer the property.
  expect(formula.ariaLabel ?? formula.getAttribute('aria-label')).toBe('Formula: x^2');
  expect([formula.textContent, formula.dataset.mathSeq65]).toEqual(['$$x^2$$', 'pending']);
  await flushPending();
  expect([formula.innerHTML, formula.dataset.mathSeq65]).toEqual([
    '<span><i>x^2</i></span>',
    'ready',
  ]);
  // No flush happens before this check, so the second formula must have its HTML at once.
  expect(render(element('x^2', true)).container.querySelector('i')).not.toBeNull();
  expect(renderMathSeq65).toHaveBeenCalledTimes(1);
});

it('keeps the last rendered formula while its source is still growing', async () => {
  const { container, rerender } = render(element('a'));
  await flushPending();
  rerender(element('a_{'));
  await flushPending();
  expect(container.textContent).toBe('a');
  rerender(element('a_{1}'));
  await flushPending();
  expect(container.querySelector('i')?.textContent).toBe('a_{1}');

  rerender(element('a_{1}_{'));
  // After a second without a successful rendering, the source replaces the old formula.
  await act(() => vi.advanceTimersByTimeAsync(1000));
  expect(container.textContent).toBe('$a_{1}_{$');
});

it('renders at most 2000 formulas per message', async () => {
  const { container } = render(
    <div>
      <div className="message-md-seq58">
        {Array.from({ length: 2100 }, (_, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes
          <MathView key={at} tex="y" display={false} />
        ))}
      </div>
      <div className="message-md-seq58">{element('y')}</div>
    </div>,
    { wrapper: I18nProvider },
  );
  await flushPending();
  const counts = [...container.querySelectorAll('.message-md-seq58')].map(
    (message) => message.querySelectorAll('i').length,
  );
  // The first message stops at 2000 of its 2100 formulas. The second still renders its own, so the
  // limit is not shared.
  expect(counts).toEqual([2000, 1]);
});
