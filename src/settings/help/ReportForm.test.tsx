/*
 * Exercises the report form through its visible labels with a stubbed fetch. The helpers open the
 * form, type and send, so each case reads as a user's steps. The cases cover which log choice
 * reaches the engine and how long the typed draft lives.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { emitPageEvent } from '../../engine/pageEvents';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { ReportForm } from './ReportForm';

afterEach(cleanup);

/**
 * The async `act` lets the preview request settle before a test goes on.
 */
const open = () =>
  act(async () => render(inWorkspace(<ReportForm crash={null} onClose={() => {}} />)));
const field = () => screen.getByLabelText<HTMLTextAreaElement>('What happened?');
async function send(): Promise<void> {
  // Consent comes first, because the send button stays disabled until the box is ticked.
  fireEvent.click(screen.getByLabelText('I allow sending this report to Tolva'));
  const button = screen.getByRole('button', { name: 'Send report' });
  await act(async () => fireEvent.click(button));
}
const write = (value: string) => fireEvent.change(field(), { target: { value } });

it.each([
  ['loaded', { body: { payload: { techLogTail: 'broken' } } }, true],
  ['failed', { status: 503 }, false],
])(
  'a report includes the logs only if their preview has loaded: %s',
  async (_what, preview, includeTechLogs) => {
    const sent = stubFetch(preview, { body: { ok: true } });
    await open();
    write('Nothing opens');
    await send();
    // Index 0 is the preview request and index 1 the report. In the failed case the log box is
    // still ticked, yet the report must say false.
    expect(sent[1]?.body).toMatchObject({ optInConfirmed: true, includeTechLogs });
  },
);

it('keeps the typed report when the form is reopened, until it was sent', async () => {
  stubFetch({ body: { ok: true } });
  await open();
  write('It stands still');
  // Unmounting discards the component's own state, so text that reappears must come from the
  // draft.
  cleanup();
  await open();
  expect(field().value).toBe('It stands still');
  await send();
  cleanup();
  await open();
  expect(field().value).toBe('');
});

it('clears the typed report after signing out', async () => {
  stubFetch({ body: { ok: true } });
  await open();
  write('My diary does not open');
  cleanup();
  // Nothing was sent here, so the empty field can only result from the sign-out event.
  emitPageEvent('tolva:signed-out', { reason: 'signed-out' });
  await open();
  expect(field().value).toBe('');
});
