import { act, renderHook } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { saveAppState } from '../appState';
import { useAppLayer } from './useAppLayer';

beforeEach(() => {
  vi.useFakeTimers();
  saveAppState({ authPhase: 'connected', bots: [], botId: null, threadId: null });
});

const addElement = (part: string, marks: Record<string, string> = {}) => {
  const element = document.createElement('div');
  element.className = part;
  for (const [name, value] of Object.entries(marks)) element.setAttribute(name, value);
  document.body.append(element);
  return element;
};

const advanceTime = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

it('keeps the workspace in front while the requested window is open', async () => {
  addElement('app-shell');
  const { result } = renderHook(useAppLayer);
  let opened: HTMLElement | undefined;
  act(() =>
    result.current.openInApp(() => {
      opened = addElement('', { role: 'dialog', 'aria-modal': 'true' });
    }),
  );
  await advanceTime(10_000);
  expect(result.current).toMatchObject({ isInFront: true, hasWindow: true });
  opened?.remove();
  await advanceTime(200);
  expect(result.current).toMatchObject({ isInFront: false, hasWindow: false });
});

it('waits for a slow workspace, and then up to four seconds for the window', async () => {
  const { result } = renderHook(useAppLayer);
  const open = vi.fn();
  act(() => result.current.openInApp(open));
  await advanceTime(6000);
  expect([result.current.isInFront, open.mock.calls.length]).toEqual([true, 0]);
  addElement('app-shell');
  await advanceTime(3000);
  expect([result.current.isInFront, open.mock.calls.length]).toEqual([true, 1]);
  await advanceTime(2000);
  expect(result.current.isInFront).toBe(false);
});

it('opens no window after the user has left', async () => {
  const { result } = renderHook(useAppLayer);
  const open = vi.fn();
  act(() => result.current.openInApp(open));
  act(() => result.current.leave());
  addElement('app-shell');
  await advanceTime(1000);
  expect(open).not.toHaveBeenCalled();
});

it('detects an open window even while the page changes constantly', async () => {
  const shell = addElement('app-shell', { 'data-mobile-tab': 'chat' });
  const { result } = renderHook(useAppLayer);
  shell.dataset.mobileTab = 'inbox';
  for (let word = 0; word < 10; word += 1) {
    shell.append('word');
    await advanceTime(50);
  }
  expect(result.current.hasWindow).toBe(true);
});
