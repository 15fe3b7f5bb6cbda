// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { emitPageEvent } from '../../engine/pageEvents';
import type { SidePanel } from './sidePanel';

/**
 * Repeats the key from `sidePanel.ts`, which does not export it. The two must stay equal.
 */
const closedKey = 'tolva-577-side-panel-closed';

/** Loads the side panel as a new page does. */
async function openPage(): Promise<SidePanel> {
  // The panel is created, and the closed flag read, when its module is first evaluated. Without
  // the reset, a second import would return the panel of the previous test with its old state.
  vi.resetModules();
  return (await import('./sidePanel')).sidePanel;
}

beforeEach(() => localStorage.clear());

it('only counts new events while the user keeps the panel closed', async () => {
  // Must be stored before `openPage()`, since the panel reads it just once.
  localStorage.setItem(closedKey, '1');
  const panel = await openPage();
  panel.signalLiveScreen('m1');
  // Without an id the call keeps the known one, so `screenMessageId` stays `m1` while the badge
  // goes from 0 to 1 to 2.
  panel.signalLiveScreen();
  expect(panel.state.get()).toMatchObject({ open: false, badge: 2, screenMessageId: 'm1' });

  panel.openSidePanelLive();
  const opened = { open: true, tab: 'live', badge: 0, userClosed: false, screenMessageId: 'm1' };
  expect(panel.state.get()).toMatchObject(opened);
  // Opening the panel on purpose also removes the stored flag, so the next page may open it
  // automatically again.
  expect(localStorage.getItem(closedKey)).toBeNull();
});

it('opens the panel automatically, except while a second chat needs the space', async () => {
  const panel = await openPage();
  panel.blockAutoOpen(true);
  panel.signalLiveScreen('m1');
  // The user has not closed anything here; the block alone is enough to count the event instead of
  // opening.
  expect(panel.state.get()).toMatchObject({ open: false, badge: 1, screenMessageId: 'm1' });

  panel.blockAutoOpen(false);
  panel.signalLiveScreen();
  expect(panel.state.get()).toMatchObject({ open: true, badge: 0 });
});

it('remembers that the user closed the panel, even after a preview was opened', async () => {
  const panel = await openPage();
  panel.closeSidePanel();
  panel.showSidePanelPreview({ kind: 'file', name: 'plan.pdf' });
  // A preview opens the panel without going through `openOn`, so `userClosed` and the stored flag
  // both survive.
  expect(panel.state.get()).toMatchObject({ open: true, tab: 'preview', userClosed: true });
  expect(localStorage.getItem(closedKey)).toBe('1');
});

// A screenshot takes over a tab unless it is `activity`, `computer`, or a `preview` that has
// content. The two `preview` rows differ only in that: the empty tab gives way to `live`, the
// filled one stays.
it.each([
  ['files', false, 'live'],
  ['data', false, 'live'],
  ['activity', false, 'activity'],
  ['computer', false, 'computer'],
  ['preview', false, 'live'],
  ['preview', true, 'preview'],
] as const)(
  'a new screenshot changes the tab %s (with a preview: %s) to %s',
  async (tab, isShown, after) => {
    const panel = await openPage();
    // Both branches open the panel first, because a closed one would switch to `live` whatever its
    // tab.
    if (isShown) panel.showSidePanelPreview({ kind: 'text', text: 'a', name: 'a.txt' });
    else panel.openSidePanelFiles();
    panel.setSidePanelTab(tab);
    panel.signalLiveScreen('m1');
    expect(panel.state.get()).toMatchObject({ open: true, tab: after, screenMessageId: 'm1' });
  },
);

it('releases the blob URL of an image that is no longer shown', async () => {
  const panel = await openPage();
  const end = vi.fn();
  // Assigned directly, because jsdom does not implement this function and there would be nothing
  // to spy on.
  URL.revokeObjectURL = end;
  const picture = { kind: 'image', src: 'blob:one', name: 'one' } as const;
  panel.showSidePanelPreview(picture);
  // The name changes but the URL does not, so revoking it would break the image that is still
  // shown.
  panel.showSidePanelPreview({ ...picture, name: 'again' });
  expect(end).not.toHaveBeenCalled();
  panel.showSidePanelPreview({ kind: 'text', text: '', name: 'a.txt' });
  expect(end).toHaveBeenCalledExactlyOnceWith('blob:one');
});

it('clears the panel after signing out, but not when only the session changes', async () => {
  const panel = await openPage();
  panel.showSidePanelPreview({ kind: 'text', name: 'diary.md', text: 'Dear diary' });
  panel.signalLiveScreen('m1');
  // With this reason the same person is still there, so the preview must survive. Only the second
  // event, with `signed-out`, may clear it.
  emitPageEvent('tolva:signed-out', { reason: 'other-session' });
  expect(panel.state.get()).toMatchObject({ open: true, preview: { name: 'diary.md' } });

  emitPageEvent('tolva:signed-out', { reason: 'signed-out' });
  expect(panel.state.get()).toMatchObject({ open: false, preview: null, screenMessageId: null });
});
