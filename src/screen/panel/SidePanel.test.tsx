import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { makeWorkspace } from '../../shell/screens/testing/inWorkspace';
import { WorkspaceContext } from '../../shell/screens/useWorkspace';
import { sidePanel } from '../../shell/stores/sidePanel';
import { SidePanel } from './SidePanel';
import { hasRoomBeside } from './useIsDocked';

const workspace = makeWorkspace();

const isWide = { matches: true, addEventListener() {}, removeEventListener() {} };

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
afterEach(() => {
  cleanup();
  workspace.navigation.showPane('chat');
  sidePanel.state.set({ open: false, userClosed: false });
});

const pressEscape = () => act(async () => fireEvent.keyDown(document.body, { key: 'Escape' }));

it('offers to read anew only where that is possible', () => {
  const refresh = () => screen.queryByRole('button', { name: 'Refresh activity' });
  expect(refresh()).toBeTruthy();
  act(() => sidePanel.setSidePanelTab('preview'));
  expect(refresh()).toBeNull();
});

it('leaves Escape to a window above it', async () => {
  const above = document.createElement('div');
  above.className = 'modal-backdrop';
  document.body.append(above);
  await pressEscape();
  expect(sidePanel.state.get().open).toBe(true);
  above.remove();
  await pressEscape();
  expect(sidePanel.state.get()).toMatchObject({ open: false, userClosed: true });
});

it('waits while a phone shows something else in place of the chat', async () => {
  act(() => workspace.navigation.showPane('settings'));
  expect(screen.queryByRole('tablist')).toBeNull();
  await pressEscape();
  act(() => workspace.navigation.showPane('chat'));
  expect(screen.getByRole('tablist')).toBeTruthy();
});

it.each([
  ['one chat', 741, 1, true],
  ['a chat of less than 380 pixels', 740, 1, false],
  ['two chats', 1122, 2, true],
  ['two chats in the room of one', 992, 2, false],
])('stands beside %s: %i px for %i', (_case, width, columns, hasRoom) => {
  expect(hasRoomBeside(width, columns)).toBe(hasRoom);
});
