/*
 * Checks when a running screen step opens the side panel and when a card that waits for the user
 * holds it back. Each test mounts the component over a fake engine and a stubbed screen width,
 * drives it with engine updates, and reads the outcome from the shared `sidePanel` store.
 */
import { act, cleanup, render } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import type { ToolStep } from '../../shell/engineState/types';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { type SidePanelTab, sidePanel } from '../../shell/stores/sidePanel';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { SidePanelAutoOpen } from './SidePanelAutoOpen';

function open({ isWide }: { isWide: boolean }) {
  // With `false`, `readPanelPosition` returns "above" at once. With `true` and no stage in the
  // document it returns "beside". `subscribe` calls both listener methods, so the stub needs them.
  vi.stubGlobal('matchMedia', () => ({
    matches: isWide,
    addEventListener() {},
    removeEventListener() {},
  }));
  const selectedTask = { threadId: 't', title: '', createdAt: 0, busy: true };
  const values = { bots: [], session: null, selectedMessages: [], selectedToolSteps: [] };
  const { state: engine, set } = fakeEngine({ ...values, selectedTask });
  render(inWorkspace(<SidePanelAutoOpen />, { engine }));
  let lastStep = 0;
  return {
    setWaiting: (waiting?: true) => act(() => set({ selectedTask: { ...selectedTask, waiting } })),
    browse() {
      // `watchScreen` signals only when the step id changes, so each call needs a fresh id.
      lastStep += 1;
      const step = { id: `${lastStep}`, title: 'browser', status: 'running' } as ToolStep;
      act(() => set({ selectedToolSteps: [step] }));
    },
  };
}

afterEach(() => {
  cleanup();
  // The store is a module singleton, so an open panel or a block would leak into the next test.
  sidePanel.state.set({ open: false, tab: 'live', userClosed: false, isAutoOpenBlocked: false });
});

it('on a phone, a card that waits closes the screen of the bot and keeps it closed', () => {
  const { browse, setWaiting } = open({ isWide: false });
  browse();
  expect(sidePanel.state.get().open).toBe(true);
  setWaiting(true);
  expect(sidePanel.state.get().open).toBe(false);
  // While the card waits, a new step raises the badge instead of opening the panel.
  browse();
  expect(sidePanel.state.get()).toMatchObject({ open: false, badge: 1 });
  act(() => sidePanel.openSidePanelLive());
  expect(sidePanel.state.get().open).toBe(true);
  act(() => sidePanel.hide());
  setWaiting();
  browse();
  expect(sidePanel.state.get().open).toBe(true);
});

// On the phone the panel does cover the card, but only the "live" tab is hidden for that. On the
// wide screen the position is not "above", so nothing is hidden.
it.each<[string, SidePanelTab, boolean]>([
  ['files on a phone', 'files', false],
  ['a screen beside the chat', 'live', true],
])('a card that waits leaves %s open', (_, tab, isWide) => {
  const { setWaiting } = open({ isWide });
  act(() => sidePanel.state.set({ open: true, tab }));
  setWaiting(true);
  expect(sidePanel.state.get()).toMatchObject({ open: true, tab });
});
