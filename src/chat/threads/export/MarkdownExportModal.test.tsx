/*
 * Runs the export dialog against a mocked export call and checks the period it sends, the messages
 * it shows and the retry it offers. The show helper mounts the dialog and returns the number field
 * with shortcuts for typing and pressing. Tests that copy replace the global navigator first,
 * because the result depends on whether it has a clipboard.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { mockEngineCalls } from '../../../engine/client/testing/mockEngineCalls';
import { EngineError } from '../../../engine/errors';
import { connectedEngine } from '../../../shell/engineState/testEngine';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { MarkdownExportModal } from './MarkdownExportModal';
import { exportFileName } from './useExport';

afterEach(cleanup);

/**
 * The mock is installed before rendering, and the dialog exports the thread that the connected
 * engine has selected, which is a-main in these tests.
 */
async function show(exportThreadMarkdown: ReturnType<typeof vi.fn>) {
  const { engine } = await connectedEngine();
  mockEngineCalls(engine.api, { exportThreadMarkdown });
  const element = <MarkdownExportModal onClose={() => {}} />;
  render(inWorkspace(element, { engine }));
  // The slider has the role slider, so spinbutton finds just the number field. The hidden option
  // also accepts elements that the test DOM treats as inaccessible.
  const field = screen.getByRole<HTMLInputElement>('spinbutton', { hidden: true });
  const type = (value: string) => fireEvent.change(field, { target: { value } });
  const press = (name: string) => fireEvent.click(screen.getByText(name));
  return { field, type, press };
}

it('exports the chosen number of days or the whole conversation', async () => {
  const call = vi.fn(async () => ({ blob: { text: async () => '# Hello' }, filename: 'a.md' }));
  const writeText = vi.fn(async () => {});
  vi.stubGlobal('navigator', { clipboard: { writeText } });
  const { field, type, press } = await show(call);
  expect(field.value).toBe('7');
  // Covers the clamping: 500 is cut to 365, an empty field counts as 0 and becomes 1, and 12 stays
  // as typed. The last value remains set for the export below.
  for (const [typed, days] of [
    ['500', '365'],
    ['', '1'],
    ['12', '12'],
  ] as const) {
    type(typed);
    expect(field.value).toBe(days);
  }
  press('Copy .md');
  await screen.findByText('Markdown copied');
  expect(call).toHaveBeenLastCalledWith('a-main', 12);
  expect(writeText).toHaveBeenCalledWith('# Hello');

  fireEvent.click(screen.getByLabelText('Whole conversation'));
  // Choosing another period removes the success message, since it described the previous export.
  expect(screen.queryByText('Markdown copied')).toBeNull();
  // The whole conversation has no number of days, so the field shows the maximum and is disabled.
  expect([field.value, field.disabled]).toEqual(['365', true]);
  press('Copy .md');
  await screen.findByText('Markdown copied');
  expect(call).toHaveBeenLastCalledWith('a-main', 'all');
});

it('shows an error when the export or the clipboard fails', async () => {
  // The first export fails in the engine. The second one succeeds, so its error can only come from
  // the clipboard.
  const call = vi
    .fn()
    .mockRejectedValueOnce(new EngineError('Engine unreachable', 0))
    .mockResolvedValue({ blob: { text: async () => 'x' }, filename: '' });
  // Without a clipboard object the text is fetched but cannot be copied, which leads to the advice
  // to download instead.
  vi.stubGlobal('navigator', {});
  const { press } = await show(call);
  press('Copy .md');
  expect((await screen.findByRole('alert', { hidden: true })).textContent).toMatch(/connection/);
  press('Copy .md');
  await screen.findByText('Clipboard is unavailable. Use Download .md instead.');
});

it('offers the whole conversation if the period holds no message', async () => {
  // The three answers match three presses: seven days without messages, the whole conversation
  // with text, and the whole conversation without messages.
  const call = vi
    .fn()
    .mockRejectedValueOnce(new EngineError('None', 409, 'no_messages'))
    .mockResolvedValueOnce({ blob: { text: async () => '# Old' }, filename: 'a.md' })
    .mockRejectedValueOnce(new EngineError('None', 409, 'no_messages'));
  vi.stubGlobal('navigator', { clipboard: { writeText: async () => {} } });
  const { field, press } = await show(call);
  press('Copy .md');
  await screen.findByText('There are no messages in this period.');
  press('Copy the whole conversation');
  await screen.findByText('Markdown copied');
  // The retry sends the value all at once, although the period was still 7 when the button was
  // pressed.
  expect(call.mock.calls).toEqual([
    ['a-main', 7],
    ['a-main', 'all'],
  ]);
  // The retry also changed the chosen period, so the next press exports the whole conversation
  // again.
  expect(field.disabled).toBe(true);
  press('Copy .md');
  await screen.findByText('This conversation has no messages yet.');
  // No longer period is left to try, so this error comes without a button.
  expect(screen.queryByText('Copy the whole conversation')).toBeNull();
});

it('keeps the names of Markdown files and gives others a default name', () => {
  expect(['Ada, Main.md', 'notes.txt', 'tolva-file'].map(exportFileName)).toEqual([
    'Ada, Main.md',
    'tolva-conversation.md',
    'tolva-conversation.md',
  ]);
});
