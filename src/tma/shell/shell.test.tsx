import { act, renderHook } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { onPageEvent } from '../../engine/pageEvents';
import { keepAppState } from '../appState';
import { showCanvas } from './showCanvas';
import { useAppLayer } from './useAppLayer';

beforeEach(() => {
  vi.useFakeTimers();
  keepAppState({ authPhase: 'connected', bots: [], botId: null, threadId: null });
});

const standUp = (part: string, marks: Record<string, string> = {}) => {
  const element = document.createElement('div');
  element.className = part;
  for (const [name, value] of Object.entries(marks)) element.setAttribute(name, value);
  document.body.append(element);
  return element;
};
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

it('keeps the workspace in front for as long as the window shows that was asked for', async () => {
  standUp('app-shell');
  const { result } = renderHook(useAppLayer);
  let opened: HTMLElement | undefined;
  act(() =>
    result.current.openInApp(() => {
      opened = standUp('', { role: 'dialog', 'aria-modal': 'true' });
    }),
  );
  await pass(10_000);
  expect(result.current).toMatchObject({ isInFront: true, hasWindow: true });
  opened?.remove();
  await pass(200);
  expect(result.current).toMatchObject({ isInFront: false, hasWindow: false });
});

it('waits for a workspace that starts slowly, and four seconds for the window after that', async () => {
  const { result } = renderHook(useAppLayer);
  const open = vi.fn();
  act(() => result.current.openInApp(open));
  await pass(6000);
  expect([result.current.isInFront, open.mock.calls.length]).toEqual([true, 0]);
  standUp('app-shell');
  await pass(3000);
  expect([result.current.isInFront, open.mock.calls.length]).toEqual([true, 1]);
  await pass(2000);
  expect(result.current.isInFront).toBe(false);
});

it('opens nothing any more once somebody has gone elsewhere', async () => {
  const { result } = renderHook(useAppLayer);
  const open = vi.fn();
  act(() => result.current.openInApp(open));
  act(() => result.current.leave());
  standUp('app-shell');
  await pass(1000);
  expect(open).not.toHaveBeenCalled();
});

it('sees a window also while the page never stands still', async () => {
  const shell = standUp('app-shell', { 'data-mobile-tab': 'chat' });
  const { result } = renderHook(useAppLayer);
  shell.dataset.mobileTab = 'inbox';
  for (let word = 0; word < 10; word += 1) {
    shell.append('word');
    await pass(50);
  }
  expect(result.current.hasWindow).toBe(true);
});

it('has a room give the stage back to the chat before a canvas opens beside it', async () => {
  const heard: unknown[] = [];
  const stops = [
    onPageEvent('tolva:tma73-select-bot', (detail) => heard.push(detail)),
    onPageEvent('tolva:canvas-open-seq70', (detail) => heard.push(detail)),
  ];
  keepAppState({ authPhase: 'connected', bots: [], botId: 'b', threadId: 't' });
  const canvas = { kind: 'html', code: '<p>' } as const;
  showCanvas(canvas);
  await pass(300);
  expect(heard).toEqual([{ botId: 'b', threadId: 't' }]);
  // A slow phone takes its time.
  await pass(6000);
  standUp('', { 'data-split-stage-seq70': 'single' });
  await pass(0);
  expect(heard.slice(1)).toEqual([canvas]);
  showCanvas(canvas);
  expect(heard.slice(1)).toEqual([canvas, canvas]);
  for (const stop of stops) stop();
});
