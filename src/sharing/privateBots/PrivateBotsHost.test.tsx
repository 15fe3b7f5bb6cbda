import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { emitPageEvent, onPageEvent } from '../../engine/pageEvents';
import { makeBot } from '../../shell/engineState/testEngine';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { resetRooms, roomsStore } from '../rooms/roomsStore';
import { botCatalog } from './botCatalog';
import { HaveCodeButton } from './HaveCodeButton';
import { loadBotCatalog, resetBotCatalog } from './loadBotCatalog';
import { PrivateBotsGate } from './PrivateBotsGate';
import { PrivateBotsHost } from './PrivateBotsHost';

const locked = { catalog_bot_id: 'tax', title: 'Tax assistant', access_mode: 'code_gated' };
let catalog: [status: number, body: object];
let activation: [status: number, body: object, headers?: Record<string, string>];
let keys: (string | null)[];

beforeEach(() => {
  vi.useFakeTimers();
  resetBotCatalog();
  keys = [];
  catalog = [200, { items: [locked, { title: 'Nameless' }] }];
  vi.stubGlobal('fetch', async (path: string, init: RequestInit) => {
    if (path === '/api/bots/catalog') {
      return new Response(JSON.stringify(catalog[1]), { status: catalog[0] });
    }
    keys.push(new Headers(init.headers).get('idempotency-key'));
    const [status, body, headers] = activation;
    return new Response(JSON.stringify(body), { status, ...(headers && { headers }) });
  });
});

afterEach(() => {
  cleanup();
  resetBotCatalog();
  resetRooms();
  vi.useRealTimers();
});

const advanceTime = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms));

it('keeps the bot catalogue after a server error, and clears it after a 404', async () => {
  catalog = [503, {}];
  expect(await loadBotCatalog()).toMatchObject({ probed: true, available: false });
  catalog = [200, { items: [locked] }];
  expect(await loadBotCatalog()).toMatchObject({ available: true, items: [{ status: 'locked' }] });
  catalog = [503, {}];
  expect((await loadBotCatalog()).items).toHaveLength(1);
  const late = loadBotCatalog();
  resetBotCatalog();
  await late;
  expect(botCatalog.get()).toEqual({ probed: false, available: false, items: [] });
  catalog = [404, {}];
  expect(await loadBotCatalog()).toMatchObject({ probed: true, available: false, items: [] });
});

async function openDialog() {
  const bots = [makeBot('b')];
  const { state } = fakeEngine({ bots, authPhase: 'connected', cloudSession: null });
  const selectThread = vi.fn();
  Object.assign(state, { selectThread, refreshBots: async () => bots });
  const page = (
    <>
      <PrivateBotsHost />
      <PrivateBotsGate variant="home" />
    </>
  );
  render(inWorkspace(page, { engine: state }));
  await advanceTime();
  fireEvent.click(screen.getByRole('button', { name: 'Unlock Tax assistant with a code' }));
  const field = screen.getByLabelText('Access code or link');
  fireEvent.change(field, { target: { value: 'token-1' } });
  return { selectThread, field };
}

async function press(name: string) {
  fireEvent.click(screen.getByRole('button', { name }));
  await advanceTime();
}

it('unlocks a private bot with a code, and retries with the same idempotency key', async () => {
  const { selectThread, field } = await openDialog();
  activation = [500, {}];
  await press('Activate');
  activation = [404, {}];
  await press('Try again');
  expect(screen.getByRole('alert').textContent).toBe('Code not found or expired.');
  activation = [410, { code: 'ERR_ACCESS_REMOVED' }];
  await press('Activate');
  expect(screen.getByRole('alert').textContent).toContain('Ask its owner for a new invite');
  activation = [410, { code: 'ERR_INVITE_PERSONAL', address: 'ev***@example.test' }];
  fireEvent.change(field, { target: { value: 'https://tolva.example/g/token' } });
  await press('Activate');
  expect(screen.getByRole('alert').textContent).toContain('is for the address ev***@example.test');
  fireEvent.change(field, { target: { value: 'token-2' } });
  activation = [200, { status: 'active', bot_id: 'b' }];
  await press('Activate');
  expect(keys[1]).toBe(keys[0]);
  expect(keys[2]).not.toBe(keys[0]);
  expect(screen.getByText('Tax assistant is ready')).toBeTruthy();
  expect(selectThread).toHaveBeenCalledWith('b', 'b-main');
});

it('opens the room automatically when its owner grants access again', async () => {
  const { field } = await openDialog();
  fireEvent.change(field, { target: { value: 'https://tolva.example/g/token' } });
  activation = [410, { code: 'ERR_ACCESS_REMOVED' }];
  await press('Activate');
  await advanceTime(5000);
  expect(screen.getByRole('alert').textContent).toContain('was removed');
  activation = [200, { status: 'active', room_id: 'r1' }];
  await advanceTime(5000);
  expect(screen.queryByRole('dialog')).toBeNull();
  expect(roomsStore.get().openRoomId).toBe('r1');
});

it('lets a member in through a room link, and asks others first', async () => {
  const requests: string[] = [];
  const answer = (path: string, init?: RequestInit) => {
    requests.push(`${init?.method ?? 'GET'} ${path}`);
    if (init?.method === 'POST') return { status: 'active', room_id: 'fair' };
    return path.endsWith('mine')
      ? { status: 'active', room_id: 'club' }
      : { room: { title: 'Summer fair', host: 'Mira' } };
  };
  vi.stubGlobal('fetch', async (path: string, init?: RequestInit) =>
    path === '/api/bots/catalog'
      ? new Response(JSON.stringify(catalog[1]))
      : new Response(JSON.stringify(answer(path, init))),
  );
  const openLink = async (code: string) => {
    act(() => emitPageEvent('tolva:r20c', { view: 'activate', code }));
    await advanceTime();
  };
  const { state } = fakeEngine({ authPhase: 'connected', cloudSession: null });
  render(inWorkspace(<PrivateBotsHost />, { engine: state }));
  await advanceTime();
  await openLink('/g/mine');
  expect(roomsStore.get().openRoomId).toBe('club');
  await openLink('/g/theirs');
  expect(screen.getByText('Mira invites you to the room “Summer fair”.')).toBeTruthy();
  expect(roomsStore.get().openRoomId).toBe('club');
  // A click that was meant for the page before.
  await press('Activate');
  expect(requests.filter((one) => one.startsWith('POST'))).toEqual([]);
  await advanceTime(600);
  await press('Activate');
  expect(roomsStore.get().openRoomId).toBe('fair');
});

it('shows a countdown after too many attempts', async () => {
  const { field } = await openDialog();
  activation = [429, {}, { 'retry-after': '45' }];
  await press('Activate');
  const button = screen.getByRole<HTMLButtonElement>('button', { name: 'Activate' });
  expect(screen.getByRole('alert').textContent).toContain('45 s');
  fireEvent.change(field, { target: { value: 'token-2' } });
  await advanceTime(15_000);
  expect(screen.getByRole('alert').textContent).toContain('30 s');
  expect(button.disabled).toBe(true);
  await advanceTime(30_000);
  expect(screen.getByText('You can try again now.')).toBeTruthy();
  expect(button.disabled).toBe(false);
});

it('closes the dialog when the engine rejects the session', async () => {
  await openDialog();
  activation = [401, {}];
  await press('Activate');
  expect(screen.queryByRole('dialog')).toBeNull();
});

it('opens the dialog for all kinds of codes only where a bot catalogue exists', async () => {
  const receivedEvents: string[] = [];
  const stops = [
    onPageEvent('tolva:r19', () => receivedEvents.push('invitation')),
    onPageEvent('tolva:r20c', () => receivedEvents.push('any code')),
  ];
  catalog = [404, {}];
  render(inWorkspace(<HaveCodeButton />));
  await press('Have a code?');
  resetBotCatalog();
  catalog = [200, { items: [] }];
  // The catalogue has not loaded yet.
  await press('Have a code?');
  expect(receivedEvents).toEqual(['invitation', 'any code']);
  for (const stop of stops) stop();
});

it.each<[string, [number, object], string[], string | undefined]>([
  ['a valid invitation by opening it', [200, { preview: {} }], ['TLV-AB12-CD'], undefined],
  [
    'an expired invitation by opening it with the reason',
    [410, { code: 'ERR_INVITE_EXPIRED' }],
    ['TLV-AB12-CD'],
    undefined,
  ],
  [
    'an unknown invitation with an error',
    [404, { code: 'ERR_INVITE_NOT_FOUND' }],
    [],
    'Code not found or expired.',
  ],
])('handles the code of %s', async (_, answer, invitations, refusal) => {
  catalog = [200, { items: [] }];
  activation = answer;
  const receivedCodes: unknown[] = [];
  const stop = onPageEvent('tolva:r19', (detail) =>
    receivedCodes.push((detail as { code: string }).code),
  );
  const { state } = fakeEngine({ authPhase: 'connected', cloudSession: null });
  render(
    inWorkspace(
      <>
        <PrivateBotsHost />
        <HaveCodeButton />
      </>,
      { engine: state },
    ),
  );
  await advanceTime();
  await press('Have a code?');
  fireEvent.change(screen.getByLabelText('Access code or link'), {
    target: { value: 'tlv-ab12-cd' },
  });
  await press('Activate');
  expect([receivedCodes, screen.queryByRole('alert')?.textContent]).toEqual([invitations, refusal]);
  // The invitation was not accepted before the user has seen its contents.
  expect(keys).toEqual([null]);
  stop();
});
