/*
 * Runs the Telegram panel against a fake bridge API and follows linking by a typed code,
 * unlinking, and issuing a code with an expiry. Tests change the answers object between steps,
 * then press a button or advance the fake clock so that the panel asks again. Polling is set to
 * one second, so advancing by 1000 ms brings in the next status.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { TelegramBridgePanel } from './TelegramBridgePanel';

afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

/**
 * Evaluated when called, so under fake timers the expiry is one minute after the fake clock's
 * time.
 */
const soon = () => new Date(Date.now() + 60_000).toISOString();

/** Mocks the Telegram bridge: `answers` holds its responses by path, `sent` the requests. */
function mockBridge(answers: Record<string, [status: number, body?: unknown]>) {
  const sent: [string, unknown][] = [];
  // Answers are looked up at each request, which lets a test change them after rendering. Requests
  // without a body, such as the status polls, are not recorded, so sent holds just the actions.
  vi.stubGlobal('fetch', async (address: string, init: RequestInit = {}) => {
    const path = address.replace('/api/local-bridge', '');
    if (init.body) sent.push([path, JSON.parse(String(init.body))]);
    // A path without an answer gets 404, so an empty object stands for an engine that has no
    // bridge at all.
    const [status, body = {}] = answers[path] ?? [404];
    return new Response(JSON.stringify(body), { status });
  });
  return sent;
}
const open = () => act(async () => render(inWorkspace(<TelegramBridgePanel pollMs={1000} />)));
const press = (name: string) =>
  act(async () => fireEvent.click(screen.getByRole('button', { name })));

it('explains what is needed if there is no Telegram bridge', async () => {
  mockBridge({});
  await open();
  expect(screen.getByRole('status').textContent).toContain('that needs Tolva Cloud');
  expect(screen.queryByRole('button')).toBeNull();
});

it('links this computer with a code, and unlinks it', async () => {
  vi.useFakeTimers();
  const answers: Parameters<typeof mockBridge>[0] = {
    '/status': [200, { status: 'disconnected' }],
    '/pair/redeem': [410],
    '/revoke': [200],
  };
  const sent = mockBridge(answers);
  await open();
  const field = screen.getByLabelText('Code from @tolvaagent');
  // Four characters are too few for a code. The empty sent list below proves that the length is
  // checked before any request.
  await act(async () => fireEvent.change(field, { target: { value: 'ab12' } }));
  await press('Connect');
  expect(screen.getByRole('alert').textContent).toBe('Enter the whole code: TLV-XXXX-XX.');
  expect(sent).toEqual([]);
  // Six characters fill the pattern: ab12cd becomes TLV-AB12-CD. The bridge then refuses it with
  // 410, which must read as an expired code.
  await act(async () => fireEvent.change(field, { target: { value: 'ab12cd' } }));
  await press('Connect');
  expect(screen.getByRole('alert').textContent).toContain('did not work or has expired');

  answers['/pair/redeem'] = [200, { expires_at: soon() }];
  answers['/status'] = [200, { status: 'pending' }];
  // The field is not filled again, so this also shows that a refused code stays in place for
  // another try.
  await press('Connect');
  expect(sent.find(([path]) => path === '/pair/redeem')?.[1]).toMatchObject({
    code: 'TLV-AB12-CD',
    scope: 'full_history',
  });
  expect(screen.getByText('Code accepted. Now tap “Yes” in Telegram.')).toBeTruthy();
  // A failed poll must not drop the pending state. The line then shows the fallback name, as no
  // device name has arrived yet.
  answers['/status'] = [503];
  await act(() => vi.advanceTimersByTimeAsync(1000));
  expect(screen.getByText('This computer · waiting for “Yes” in Telegram')).toBeTruthy();
  const linked = { status: 'online', device_id: 'd', device_name: 'Desk', active_jobs_count: 2 };
  answers['/status'] = [200, linked];
  await act(() => vi.advanceTimersByTimeAsync(1000));
  expect(screen.getByText('Desk · online')).toBeTruthy();
  expect(screen.getByText('Tasks running: 2')).toBeTruthy();

  answers['/status'] = [200, { status: 'disconnected' }];
  await press('Stop / Unlink');
  // The device id comes from the last online status.
  expect(sent.at(-1)).toEqual(['/revoke', { device_id: 'd', source: 'web_shell' }]);
  expect(screen.getByText('Unlinked. Running work stopped, history kept.')).toBeTruthy();
});

it('creates a code that expires after 15 minutes', async () => {
  vi.useFakeTimers();
  // A 401 status still leaves pairing available. The code arrives without expires_at, so the 15
  // minutes come from the client's default.
  mockBridge({ '/status': [401], '/pair/code': [200, { code: 'TLV-AB12-CD' }] });
  await open();
  await act(async () => fireEvent.click(screen.getByLabelText('Get a code for Telegram')));
  await press('Get code');
  expect(screen.getByText('Valid for 15:00')).toBeTruthy();
  // 900,000 ms is exactly 15 minutes, and a remaining time of zero already counts as expired.
  await act(() => vi.advanceTimersByTimeAsync(900_000));
  expect(screen.getByRole('button', { name: 'New code' })).toBeTruthy();
});
