/*
 * Checks with a simulated clock that the step list survives a short pause between two steps and
 * folds up after a longer one.
 */
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import type { ToolStep } from '../../shell/engineState/types';
import { makeSteps } from '../testing/testChat';
import { ToolStepper } from './ToolStepper';

afterEach(cleanup);

const show = (element: React.ReactElement) => render(element, { wrapper: I18nProvider });

it('the stepper collapses when no step has run for a moment, not between two steps', () => {
  vi.useFakeTimers();
  const [first, second] = makeSteps('a', 'b');
  if (!first || !second) throw new Error('no steps');
  // Turns a finished step back into a running one, without an end time.
  const runs = (step: ToolStep): ToolStep => ({ ...step, status: 'running', endedAt: undefined });
  const { rerender } = show(<ToolStepper steps={[runs(first)]} busy />);
  const isOpen = () => screen.queryByRole('list') !== null;
  expect(isOpen()).toBe(true);
  rerender(<ToolStepper steps={[first]} busy />);
  // A pause of 300 ms is shorter than the closing delay of 600 ms, so the next step still finds
  // the list open.
  act(() => vi.advanceTimersByTime(300));
  rerender(<ToolStepper steps={[first, runs(second)]} busy />);
  act(() => vi.advanceTimersByTime(5000));
  expect(isOpen()).toBe(true);
  rerender(<ToolStepper steps={[first, second]} busy={false} />);
  // Now nothing runs for 1000 ms, which is past the delay.
  act(() => vi.advanceTimersByTime(1000));
  expect(isOpen()).toBe(false);
  expect(screen.getByRole('button').textContent).toContain('What I did · 2 tool calls');
  vi.useRealTimers();
});
