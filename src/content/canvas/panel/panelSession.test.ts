// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { ExportErrorSeq77 } from '../../sandbox/createFrameExports';
import { setHydrateHandoff } from '../../sandbox/initialAppData';
import type { CanvasExports } from '../../sandbox/sandboxTypes';
import type { ArtifactKind } from '../artifacts';
import type { PanelContext } from './panelContext';
import { createPanelSession } from './panelSession';

/**
 * File names of the downloads that the current test has triggered, in order.
 */
let saved: string[];
beforeEach(() => {
  saved = [];
  // jsdom has no object URLs, so both functions are assigned directly; a spy would need an
  // existing method to replace.
  URL.createObjectURL = () => 'blob:x';
  URL.revokeObjectURL = () => {};
  // A regular function, because `this` must be the clicked anchor, whose `download` attribute
  // holds the file name.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (
    this: HTMLAnchorElement,
  ) {
    saved.push(this.download);
  });
});

/** Creates a panel session for one artifact and records its notices. */
function show(kind: ArtifactKind, code: string, change: Partial<PanelContext> = {}) {
  const notices: string[] = [];
  // `change` is spread last, so a test can override any default. The session's getter returns this
  // same object each time.
  const context: PanelContext = {
    artifact: { id: `${kind}-1`, kind, code, version: 1, total: 1 },
    title: 'Plan',
    diagramSvg: null,
    hasDiagramFailed: false,
    appKey: 't:1',
    stateKey: 'anon:t:1',
    accountId: null,
    isSheet: false,
    dispatch: vi.fn(),
    showPreview: vi.fn(),
    notify: (text) => notices.push(text),
    ...change,
  };
  return { session: createPanelSession(() => context), notices, context };
}

/**
 * A sandbox app in which every call succeeds; a test replaces only the part it wants to fail or
 * watch.
 */
const app = (change: Partial<CanvasExports> = {}): CanvasExports => ({
  exportPng: async () => 'data:image/png;base64,AAAA',
  snapshot: async () => '<p>',
  libs: [],
  caps: ['pick-mode', 'hydrate'],
  setPickMode: () => true,
  hydrate: () => true,
  ...change,
});

const table = '| a | b |\n|---|---|\n| 1 | 2 |';

test('exports a table as PNG once the sandbox is ready', async () => {
  const { session, context } = show('table', table);
  // Resolves although no app is there yet: the export stays pending, and the frame count rises
  // from 0 to 1.
  await session.runCanvasExport('png');
  expect(session.view.get()).toMatchObject({ exporting: 'png', screenshotFrame: 1 });
  expect(context.showPreview).toHaveBeenCalled();
  session.handleModeChange('connecting');
  session.handleModeChange('live');
  // The mode 'live' alone saves nothing; the export also needs the app, which arrives separately.
  expect(saved).toEqual([]);
  session.handleAppChange(app());
  // handleAppChange returns no promise to await, so the end of the export is polled.
  await expect.poll(() => session.view.get().exporting).toBeNull();
  expect(saved).toEqual(['tolva-canvas-table-v1.png']);
});

test('reports that a PNG export needs the sandbox, and tries again the next time', async () => {
  const { session, notices } = show('table', table);
  // The second round shows that nothing is left over: the count went back to 0, so it reaches 1
  // again, not 2.
  for (const attempt of [1, 2]) {
    await session.runCanvasExport('png');
    expect(session.view.get().screenshotFrame).toBe(1);
    session.handleModeChange('fallback');
    expect(notices).toHaveLength(attempt);
    expect(session.view.get()).toMatchObject({ exporting: null, screenshotFrame: 0 });
  }
  expect(notices[0]).toContain('PNG');
  expect(saved).toEqual([]);
});

test.each([
  ['app with its own message', new ExportErrorSeq77('too big'), /too big/],
  ['frame with a general message', new Error('timeout'), /PDF/],
])('reports an export error of the %s', async (_, error, expected) => {
  const { session, notices } = show('html', '<script>');
  // With the app present beforehand, awaiting the export covers the whole attempt, including its
  // failure.
  session.handleAppChange(app({ exportPng: () => Promise.reject(error) }));
  await session.runCanvasExport('png');
  expect(notices).toEqual([expect.stringMatching(expected)]);
  expect(session.view.get().exporting).toBeNull();
});

test('does not export a diagram that is not drawn, but saves its source', async () => {
  const { session, notices } = show('mermaid', 'graph TD');
  // `diagramSvg` is null here, so each of the three kinds must give one notice and no file.
  for (const kind of ['png', 'pdf', 'html'] as const) await session.runCanvasExport(kind);
  expect(notices).toHaveLength(3);
  expect(saved).toEqual([]);
  await session.download();
  expect(saved).toEqual(['tolva-canvas-mermaid-v1.mmd']);
});

test('runs one export at a time', async () => {
  const { session } = show('html', '<p>');
  // Not awaited, so the second call comes while the first is still running and must be dropped:
  // one file, not two.
  const first = session.runCanvasExport('html');
  await session.runCanvasExport('html');
  await first;
  expect(saved).toEqual(['tolva-canvas-html-v1-offline.html']);
});

test('a PNG export that waits for the sandbox is finished first, or ends with the preview', async () => {
  const { session, notices } = show('table', table);
  await session.runCanvasExport('png');
  // Ignored because the PNG export is still pending, which is why only the PNG is saved below.
  await session.runCanvasExport('html');
  session.handleAppChange(app());
  await expect.poll(() => session.view.get().exporting).toBeNull();
  expect(saved).toEqual(['tolva-canvas-table-v1.png']);

  // Null leaves the export waiting for an app; the promise that never settles leaves it stuck
  // inside one. Closing the preview must end both, or awaiting `picture` would hang.
  for (const sandbox of [null, app({ exportPng: () => new Promise(() => {}) })]) {
    session.handleAppChange(sandbox);
    const picture = session.runCanvasExport('png');
    session.handlePreviewClose();
    await picture;
    // `splice(0)` also empties the list, so the second round again expects exactly one notice.
    expect(notices.splice(0)).toEqual([expect.stringContaining('PNG')]);
    await session.runCanvasExport('html');
    expect(saved.splice(0)).toContain('tolva-canvas-table-v1-offline.html');
  }
});

test('allows picking an element only on request and if the sandbox supports it', () => {
  const { session, notices, context } = show('html', '<p>');
  const isPicking = () => session.view.get().isPicking;
  // False means that the request does not come from the user.
  session.togglePicking(false);
  expect(isPicking()).toBe(false);
  session.togglePicking(true);
  expect(isPicking()).toBe(true);
  session.handleModeChange('fallback');
  expect([isPicking(), notices.length]).toEqual([false, 1]);
  // After the failure the page is no longer in the sandbox. The next attempt loads it there
  // again.
  expect(session.view.get().isPickable).toBe(false);
  // The last reported mode is still 'fallback', yet a new request by the user must start the
  // picking again.
  session.togglePicking(true);
  expect(isPicking()).toBe(true);
  // Without 'pick-mode' in `caps`, the arrival of the app ends a picking that had already begun.
  session.handleAppChange(app({ caps: [] }));
  expect([isPicking(), notices.length]).toEqual([false, 2]);

  session.handleAppChange(app());
  session.togglePicking(true);
  session.handlePicked();
  expect([isPicking(), notices.length]).toEqual([false, 3]);
  expect(context.dispatch).not.toHaveBeenCalledWith({ type: 'close' });
});

test('passes data from the library only to the matching app', async () => {
  const { session, notices } = show('html', '<script>');
  const hydrate = vi.fn(() => true);
  // Stored under another key than the context's 'anon:t:1', so this app must not receive it.
  setHydrateHandoff('anon:t:2', 'for another app');
  session.handleAppChange(app({ hydrate }));
  expect(hydrate).not.toHaveBeenCalled();

  const end = session.listen();
  // The data has to be stored before the event, which carries none itself. The listener fetches it
  // in a timeout, hence the poll.
  setHydrateHandoff('anon:t:1', { city: 'Oslo' });
  window.dispatchEvent(new CustomEvent('tolva:canvas-hydrate-seq78'));
  await expect.poll(() => notices).toHaveLength(1);
  expect(hydrate).toHaveBeenCalledWith({ city: 'Oslo' });
  end();
});
