/*
 * Tests the management panel, the restore dialog and the shared folder through their rendered
 * texts and roles, with fetch replaced by a stub. Each test gives mockResponses a function that
 * picks the reply by path, acts on the screen, then checks the visible result and often the
 * recorded calls. The stub has to be in place before rendering, because the components may send
 * requests as soon as they mount. Texts are matched in English although the components hold
 * Russian source strings, so changing a translation can break a test.
 */
import { cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { parseComputerList } from '../../shared/computerRecord';
import { ComputerPanel } from './ComputerPanel';
import { RollbackModal } from './RollbackModal';
import { SharedFolder } from './SharedFolder';

// Without this, the stubbed fetch and the rendered tree of one test would still be there in the
// next, and role queries could find elements twice.
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

/**
 * One recorded request. The key is null if no Idempotency-Key header was sent, and the body is
 * already parsed if it was JSON.
 */
interface Call {
  path: string;
  key: string | null;
  body: unknown;
}

/**
 * An omitted status means 200 and an omitted body means an empty object, so {} stands for a plain
 * success.
 */
type Reply = { status?: number; body?: unknown };

/** Mocks the response to each request. `path` is relative to the computer's endpoint. */
function mockResponses(reply: (path: string, count: number) => Reply | Promise<Reply>): Call[] {
  // The same array is returned and filled later, so a test can read requests that were made after
  // mockResponses returned.
  const calls: Call[] = [];
  vi.stubGlobal('fetch', async (address: string, init: RequestInit = {}) => {
    // For example, /api/computers/c1/files?path=slow becomes files?path=slow; the query stays part
    // of the path and of the count below.
    const path = address.replace('/api/computers/c1/', '');
    const key = new Headers(init.headers).get('Idempotency-Key');
    // Only strings are parsed. A FormData body is kept as it is, which lets the upload test
    // recognise uploads by their class.
    const body = typeof init.body === 'string' ? JSON.parse(init.body) : init.body;
    calls.push({ path, key, body });
    // The current call is already recorded, so the first request to a path gets count 1. Replies
    // taken from a list therefore use count - 1.
    const count = calls.filter((call) => call.path === path).length;
    // Awaiting the reply lets a test hold a request open by returning a promise that it resolves
    // later.
    const { status = 200, body: content = {} } = await reply(path, count);
    return Response.json(content, { status });
  });
  return calls;
}

/**
 * Builds the computer with the real list parser, so fields that a test leaves out get the same
 * values as in the app. An entry that the parser drops makes the test fail here instead of in a
 * later query.
 */
const showPanel = (fields: object = {}) => {
  const raw = { computerId: 'c1', type: 'cloud_computer', status: 'online', ...fields };
  const [computer] = parseComputerList([raw]).computers;
  if (!computer) throw new Error('This is no computer.');
  const callbacks = { onOpenScreen: () => {}, onOpenPackage: () => {} };
  render(inWorkspace(<ComputerPanel computer={computer} {...callbacks} />));
};
const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }));
const pressRadio = (name: RegExp) => fireEvent.click(screen.getByRole('radio', { name }));

const signIn = 'https://login.tailscale.com/a/b';

// Each row holds the case name, the reply to network requests, the note to expect, and whether the
// home IP ends up selected. Null in the last place means that the choice itself is no longer
// shown.
it.each([
  ['on', { body: { mode: 'tailscale_exit' } }, 'Done: sites now see your home IP', true],
  ['to be confirmed', { body: { authUrl: signIn } }, /^Confirm the Tailscale sign-in/, false],
  ['unchanged', { body: { authUrl: 'https://evil.test/' } }, /^Couldn’t switch/, false],
  ['in conflict', { status: 409 }, /^Couldn’t switch/, false],
  ['not offered', { status: 422, body: { code: 'TIER_not_supported' } }, /^Your home IP is/, null],
])('shows the result of switching to the home IP: %s', async (state, reply, note, isOn) => {
  mockResponses((path) => (path.startsWith('network') ? reply : { status: 500 }));
  showPanel();
  pressRadio(/^Standard/);
  pressRadio(/^My home IP/);
  expect(await screen.findByText(note)).toBeTruthy();
  const home = screen.queryByRole('radio', { name: /^My home IP/ });
  expect(home ? home.getAttribute('aria-checked') === 'true' : null).toBe(isOn);
  // Only the row with the Tailscale sign-in address may produce a link. The row with an address on
  // another host expects none.
  expect(screen.queryByRole('link')?.getAttribute('href')).toBe(
    state === 'to be confirmed' ? signIn : undefined,
  );
});

// With managed false, the network choice, the restore button and the package button are left out.
// No live screen and no onAudit leave out the other two, so the exact list has two buttons.
it('on an SSH-only server: offers only the folder and a restart, after a confirmation', async () => {
  const calls = mockResponses((path) => (path === 'reboot-safe' ? { status: 403 } : {}));
  showPanel({ type: 'byo_vps', capabilities: { liveScreen: false, managed: false } });
  expect(screen.queryByRole('radio')).toBeNull();
  expect(screen.getAllByRole('button').map(({ textContent }) => textContent)).toEqual([
    'Open folder',
    'Restart the server',
  ]);
  press('Restart the server');
  // The first press may only open the confirmation. The request belongs to the second one.
  expect(calls.some(({ path }) => path === 'reboot-safe')).toBe(false);
  press('Yes, restart');
  expect(await screen.findByText('Couldn’t restart. Try again.')).toBeTruthy();
});

it('retries a restore under the same key, and uses a new key for another copy', async () => {
  const hour = 3_600_000;
  const snapshots = [20, 44, 68].map((hours) => ({
    snapshotId: `copy-${hours}`,
    createdAt: Date.now() - hours * hour,
  }));
  // The replies to the first three rollback requests. The fourth finds no entry in the list and
  // gets 200, which ends the test with a success.
  const failures = [409, 404, 500];
  const calls = mockResponses((path, count) =>
    path === 'snapshots' ? { body: { snapshots } } : { status: failures[count - 1] ?? 200 },
  );
  const done = vi.fn();
  const close = vi.fn();
  render(inWorkspace(<RollbackModal computerId="c1" onClose={close} onDone={done} />));
  // The third radio is the copy that is 68 hours old. It must differ from the one selected at the
  // start, or the key comparison below would fail.
  const [, , last] = await screen.findAllByRole('radio');
  const restore = async (text: RegExp) => {
    press(/^Restore to/);
    // The dialog cannot be closed while the request is running.
    fireEvent.keyDown(window, { key: 'Escape' });
    // The alert appears only after the failed reply, so waiting for it also keeps two attempts
    // from overlapping.
    await waitFor(() => expect(screen.getByRole('alert').textContent).toMatch(text));
  };
  await restore(/hand control back/);
  await restore(/no longer available/);
  expect(close).not.toHaveBeenCalled();
  // Choosing another copy is what has to change the key; the two failures before it were for the
  // same copy.
  fireEvent.click(last as HTMLElement);
  await restore(/Retrying is safe/);
  press(/^Restore to/);
  await waitFor(() => expect(done).toHaveBeenCalledOnce());
  const keys = calls.filter(({ path }) => path === 'rollback').map(({ key }) => key);
  expect(keys[0]).toMatch(/^rb_/);
  // With keys A, A, B, B for the four requests, the comparisons give true, false, true.
  expect([keys[1] === keys[0], keys[2] === keys[0], keys[3] === keys[2]]).toEqual([
    ...[true, false, true],
  ]);
});

// The mocked snapshot has no kind field, so its kind has to come from the rest of its data. It
// must count as an undo copy and not as a daily one, which is why the list is reported as empty.
it('offers to undo the last restore even if there are no daily copies', async () => {
  const snapshots = [{ snapshotId: 'pre-rollback-1', createdAt: Date.now() }];
  const calls = mockResponses(() => ({ body: { snapshots } }));
  const done = vi.fn();
  render(inWorkspace(<RollbackModal computerId="c1" onClose={() => {}} onDone={done} />));
  expect(await screen.findByText(/^No copies yet/)).toBeTruthy();
  press(/^Undo the last restore/);
  await waitFor(() => expect(done).toHaveBeenCalledOnce());
  expect(calls.at(-1)?.body).toMatchObject({ snapshotId: 'pre-rollback-1' });
});

it('shows the folder that was opened last, even if an older request ends later', async () => {
  let respond: (reply: Reply) => void = () => {};
  // The executor runs at once, so respond already resolves this promise when the mock is set up.
  // The empty function above only gives the variable a first value.
  const late = new Promise<Reply>((resolve) => {
    respond = resolve;
  });
  const calls = mockResponses((path) => {
    // The request for the folder named slow stays open until respond is called, long after the
    // user has moved on to a/b.
    if (path === 'files?path=slow') return late;
    if (path === 'files?path=a%2Fb') return { body: { items: [{ name: 'inner.txt', size: 3 }] } };
    return { body: { items: ['slow', 'a/b'].map(folder) } };
  });
  render(inWorkspace(<SharedFolder computerId="c1" />));
  fireEvent.click(await screen.findByRole('button', { name: 'slow' }));
  // Goes back to the root while the first request is still open, so that a second folder can be
  // opened before it ends.
  press('~/Tolva-Shared');
  fireEvent.click(await screen.findByRole('button', { name: 'b' }));
  const file = await screen.findByRole('link', { name: 'Download inner.txt' });
  expect(file.getAttribute('href')).toBe(
    '/api/computers/c1/files?path=a%2Fb%2Finner.txt&download=1',
  );
  // The outdated answer arrives last. Neither the path nor the list may change to it.
  respond({ body: { items: [{ name: 'late.txt' }] } });
  const way = within(screen.getByRole('navigation', { name: 'Folder path' }));
  expect(way.getAllByRole('button').map(({ textContent }) => textContent)).toEqual([
    ...['~/Tolva-Shared', 'a', 'b'],
  ]);
  await waitFor(() => expect(screen.queryByRole('link', { name: /late/ })).toBeNull());
  const known = calls.length;
  // The only button named b is now the last step of the path. Pressing the folder that is already
  // open must send one new request, so it acts as a reload.
  press('b');
  expect(calls).toHaveLength(known + 1);
});

/**
 * Used by the test above, which works because test bodies run after the whole module has been
 * evaluated. A path such as a/b gets the name b.
 */
const folder = (path: string) => ({ name: path.split('/').at(-1), path, type: 'dir' });

it('uploads at most ten files at once, and shows how many were uploaded', async () => {
  const calls = mockResponses(() => ({ body: { items: [] } }));
  render(inWorkspace(<SharedFolder computerId="c1" />));
  const pick = async (names: string[], note: string) => {
    const files = names.map((name) => new File(['x'], name));
    fireEvent.change(screen.getByLabelText('Choose files to upload'), { target: { files } });
    // Waiting for the note makes each round finish before the next files are picked.
    await screen.findByText(note);
  };
  const names = Array.from({ length: 12 }, (_, place) => `${place}.txt`);
  await pick(names, 'Uploaded 10 of 12. Try the rest again.');
  expect(calls.filter(({ body }) => body instanceof FormData)).toHaveLength(10);
  // The name with a backslash is refused, so only one of the two files counts as uploaded.
  await pick(['a.txt', 'b\\c.txt'], 'Uploaded 1 of 2. Try the rest again.');
  await pick(['a.txt'], 'Uploaded: 1');
});
