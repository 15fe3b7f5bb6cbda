/*
 * Tests the side panel as a user meets it: its tabs, the Escape key, the change of panes and the
 * canvas event, and then the pure calculation of its position. Each test starts with the activity
 * tab open in a freshly rendered panel. The workspace and the `sidePanel` store live outside the
 * component and are shared by the tests, so they are put back after each one.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { emitPageEvent } from '../../engine/pageEvents';
import { I18nProvider } from '../../i18n/I18nProvider';
import { makeWorkspace } from '../../shell/screens/testing/inWorkspace';
import { WorkspaceContext } from '../../shell/screens/useWorkspace';
import { sidePanel } from '../../shell/stores/sidePanel';
import { SidePanel } from './SidePanel';
import { getPanelPosition } from './usePanelPosition';

const workspace = makeWorkspace();
const thread = { botId: 'b', threadId: 'b-main' };

/**
 * Answers every media query with a match and has empty listener methods, so that code can
 * subscribe to it.
 */
const isWide = { matches: true, addEventListener() {}, removeEventListener() {} };

// The stub has to be in place before the first render, in case the position is read there.
beforeEach(() => {
  vi.stubGlobal('matchMedia', () => isWide);
  render(
    <I18nProvider>
      <WorkspaceContext value={workspace}>
        <SidePanel />
      </WorkspaceContext>
    </I18nProvider>,
  );
  act(() => sidePanel.openSidePanelActivity());
});
// Unmounting alone would leave the pane and the open state of one test to the next.
afterEach(() => {
  cleanup();
  workspace.navigation.showPane('chat');
  sidePanel.state.set({ open: false, userClosed: false });
});

/**
 * The event starts at the body and bubbles to the panel's listener on the window.
 */
const pressEscape = () => act(async () => fireEvent.keyDown(document.body, { key: 'Escape' }));

it('shows the refresh button only on tabs that can be refreshed', () => {
  const refresh = () => screen.queryByRole('button', { name: 'Refresh activity' });
  expect(refresh()).toBeTruthy();
  act(() => sidePanel.setSidePanelTab('preview'));
  expect(refresh()).toBeNull();
});

// The added element has a class that the panel looks for before it closes. Once it is removed, the
// same key closes the panel, and `userClosed` records that the user did it.
it('leaves Escape to an open dialog above the panel', async () => {
  const above = document.createElement('div');
  above.className = 'modal-backdrop';
  document.body.append(above);
  await pressEscape();
  expect(sidePanel.state.get().open).toBe(true);
  above.remove();
  await pressEscape();
  expect(sidePanel.state.get()).toMatchObject({ open: false, userClosed: true });
});

// In the settings pane the panel renders nothing and its key listener is gone with it. Escape
// therefore leaves the store open, and the tabs return with the chat.
it('on a phone: hides the panel while settings replace the chat, and ignores Escape', async () => {
  act(() => workspace.navigation.showPane('settings'));
  expect(screen.queryByRole('tablist')).toBeNull();
  await pressEscape();
  act(() => workspace.navigation.showPane('chat'));
  expect(screen.getByRole('tablist')).toBeTruthy();
});

// The event is matched by its HTML code. The first one differs from the preview and changes
// nothing, the second is equal. `userClosed` stays false, because the panel was hidden and not
// closed by the user.
it('closes the panel when its previewed page opens in the large canvas, not for another page', () => {
  act(() => sidePanel.showSidePanelPreview({ kind: 'html', payload: { html: '<p>Plan' }, thread }));
  act(() => emitPageEvent('tolva:canvas-open-seq70', { kind: 'html', code: '<p>Budget' }));
  expect(sidePanel.state.get().open).toBe(true);
  act(() => emitPageEvent('tolva:canvas-open-seq70', { kind: 'html', code: '<p>Plan' }));
  expect(sidePanel.state.get()).toMatchObject({ open: false, userClosed: false });
});

// The widths 741 and 740 lie on both sides of the limit for one chat. At 992 the width is the same
// twice, and the mode alone decides between replacing a chat and covering it.
it.each([
  ['one chat', 741, 'single', 'beside'],
  ['a chat narrower than 380 pixels', 740, 'single', 'above'],
  ['two chats', 1122, 'split', 'beside'],
  ['too little space for two chats', 992, 'split', 'instead'],
  ['too little space for a chat and the canvas', 992, 'canvas', 'above'],
])('with %s at %i px in %s mode, the panel position is "%s"', (_case, width, mode, place) => {
  expect(getPanelPosition(width, mode)).toBe(place);
});
