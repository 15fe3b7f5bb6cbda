/*
 * Checks `PreviewTab` through the shared `sidePanel` store, as the chat would fill it: a test
 * opens one preview, then swaps in others while the tab stays mounted. Much of what is checked
 * depends on which state survives such a swap and which is reset by a key or by another kind of
 * preview.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import type { Message } from '../../engine/records/types';
import { normalizeWidgetEnvelope } from '../../engine/records/widget';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { type SidePanelPreview, sidePanel } from '../../shell/stores/sidePanel';
import { fakeClient, fakeEngine } from '../../shell/stores/testing/fakes';
import { PreviewTab } from './PreviewTab';

const { api } = fakeClient();

/**
 * The selected thread is "other" and no thread holds messages, so a preview from thread "t" must
 * rely on its own `thread` and `message`.
 */
function open(preview: SidePanelPreview) {
  sidePanel.showSidePanelPreview(preview);
  const selection = { botId: 'b', threadId: 'other' };
  const engine = fakeEngine({ selection, selectedMessages: [], threadsSeq70: {} });
  Object.assign(engine.state, { api, loadThread: vi.fn(async () => true) });
  render(inWorkspace(<PreviewTab />, { engine: engine.state }));
  return engine;
}
const show = (preview: SidePanelPreview) => act(() => sidePanel.showSidePanelPreview(preview));
/**
 * Buttons are found by their English names, although the components pass Russian keys to `t`.
 */
const button = (name: string) => screen.getByRole('button', { name });

afterEach(() => {
  cleanup();
  sidePanel.state.set({ preview: null });
});

it('zooms an image in steps, and keeps the zoom for the next image', () => {
  open({ kind: 'image', src: '/a.png', name: 'a.png' });
  // Seven steps of 0.25 from 1 give 2.75, and the next image must still show 275%.
  for (let press = 0; press < 7; press += 1) fireEvent.click(button('Zoom in'));
  show({ kind: 'image', src: '/b.png', name: 'b.png' });
  expect(screen.getByText('275%')).toBeTruthy();
  // The eighth step reaches the maximum of 3, which disables the button.
  fireEvent.click(button('Zoom in'));
  expect(button('Zoom in')).toHaveProperty('disabled', true);

  // A file preview unmounts the image, so its zoom is lost and the next image starts at 100%.
  // Without a `download` it has no button either.
  show({ kind: 'file', name: 'plan.pdf' });
  expect(screen.queryByRole('button')).toBeNull();
  show({ kind: 'image', src: '/a.png', name: 'a.png' });
  fireEvent.click(button('Zoom out'));
  fireEvent.click(button('Zoom out'));
  expect(screen.getByText('50%')).toBeTruthy();
  expect(button('Zoom out')).toHaveProperty('disabled', true);
});

it('offers a download when the browser cannot show an image', () => {
  const download = vi.fn();
  open({ kind: 'image', src: 'blob:a', name: 'garden.heic', download });
  fireEvent.error(screen.getByRole('img'));
  expect(screen.getByText(/^This browser can't show this HEIC file/)).toBeTruthy();
  fireEvent.click(button('Download'));
  expect(download).toHaveBeenCalledOnce();
  // The failure is remembered for "blob:a" only, so another address shows an image again.
  show({ kind: 'image', src: '/b.png', name: 'b.png' });
  expect(screen.getByRole('img')).toBeTruthy();
});

it('runs the scripts of a page only after "Run" was pressed for that page', () => {
  const page = (text: string) =>
    ({
      kind: 'html',
      payload: { html: `<p>${text}</p><script>1</script>`, height: 90 },
      thread: { botId: 'b', threadId: 't' },
    }) as const;
  open(page('one'));
  // The tab replaces the payload's height of 90 with its own 640.
  expect(document.querySelector('iframe')?.style.height).toBe('640px');
  fireEvent.click(button('Run'));
  expect(screen.queryByRole('button', { name: 'Run' })).toBeNull();
  // The thread is the same but the HTML differs, which changes the key and remounts the page, so
  // the permission to run is gone.
  show(page('two'));
  expect(button('Run')).toBeTruthy();
});

it('sends a form to the thread it came from, and disables it once it is answered', async () => {
  const submitWidget = vi.fn(async () => ({ ok: true, threadId: 't' }));
  mockEngineCalls(api, { submitWidget });
  const send = { type: 'button', label: 'Send', submit: true };
  const root = { type: 'form', ref: 'f', children: [send] };
  const widget = normalizeWidgetEnvelope({ root, rev: 1 });
  const message = { id: 'm', widget } as Message;
  const engine = open({ kind: 'widget', message, thread: { botId: 'b', threadId: 't' } });
  // The async `act` lets the promise of the submission settle before the call is checked.
  await act(async () => fireEvent.click(button('Send')));
  // Only the bot and thread ids matter here: they come from the preview, not from the selected
  // thread "other".
  expect(submitWidget.mock.calls[0]?.slice(0, 2)).toEqual(['b', 't']);

  const answered = { ...message, widget: { ...widget, settled: true } } as Message;
  // The answered copy has the same id "m", so the tab picks it over the message it was opened
  // with.
  act(() => engine.set({ threadsSeq70: { t: [answered] } }));
  expect(button('Send')).toHaveProperty('disabled', true);
  expect(screen.getByText('Response sent')).toBeTruthy();
});
