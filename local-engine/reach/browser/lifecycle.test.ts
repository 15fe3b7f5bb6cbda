/*
 * Tests how a browser's life ends and what becomes of its profile. The first test drives a whole
 * engine with a clock that it moves by hand, and listens through viewers; the second gives
 * `prepareProfile` locks that name real processes. Both use the `SingletonLock` link, whose target
 * is a host name and a process id.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, mkdtempSync, readlinkSync, rmSync, symlinkSync } from 'node:fs';
import { hostname, tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { workspaceOf } from '../../context';
import { TestEngine } from '../../testEngine';
import { prepareProfile } from './profile';
import { TestSite } from './testSite';
import { TestViewer } from './testViewer';

let ends: (() => unknown)[] = [];
// Runs backwards, so that what was set up last goes first: the engine before the site it visits.
afterEach(async () => {
  for (const end of ends.reverse()) await end();
  ends = [];
});

const lockOf = (folder: string) => join(folder, 'SingletonLock');

test('a browser sleeps when nobody uses it, survives a crash, and goes with its bot', async () => {
  const site = await TestSite.open({ '/': '<title>Home</title>' });
  const tolva = await TestEngine.start();
  ends = [() => site.close(), () => tolva.remove()];
  await tolva.call('PATCH', '/api/config', { browserEngine: { egress: { localNetwork: true } } });
  const { id } = await tolva.mainBot();
  const { engine } = tolva;
  const folder = join(tolva.folder, 'browsers', id);
  const { active } = await engine.browsers.of(workspaceOf(engine, 'local'), id).open();
  await active.page.goto(site.at('/'));

  const viewer = await TestViewer.open(tolva.url, id);
  await viewer.next('tabs', (data) => JSON.stringify(data).includes('Home'));
  // After 9 minutes the browser is still there; 2 more make 11, and the viewer is told that it
  // sleeps.
  engine.clock.advance(9 * 60_000);
  engine.browsers.tidy();
  await viewer.next('heartbeat');
  engine.clock.advance(2 * 60_000);
  engine.browsers.tidy();
  expect(await viewer.next('error')).toEqual({ asleep: true });
  // A new viewer wakes the browser, which comes back to the page it showed last.
  const next = await TestViewer.open(tolva.url, id);
  await next.next('url', ({ url }) => url === site.at('/'));
  // A host name may have hyphens itself, so only the last part is the process id.
  process.kill(Number(readlinkSync(lockOf(folder)).split('-').at(-1)), 'SIGKILL');
  expect(await next.next('error')).toMatchObject({ retryable: true });
  await engine.browsers.remove(id);
  expect(existsSync(folder)).toBe(false);
});

/**
 * `existsSync` would follow the link to a file that does not exist, so the link itself is read; an
 * empty text means that it is gone.
 */
function readlink(folder: string): string {
  try {
    return readlinkSync(lockOf(folder));
  } catch {
    return '';
  }
}

test('the lock of a profile goes only when its owner is gone', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tolva-profile-'));
  const owner: ChildProcess = spawn('sleep', ['60']);
  // Unlike `sleep`, this process has the folder among its arguments, as a browser using the
  // profile would.
  const user: ChildProcess = spawn(process.execPath, ['-e', 'setTimeout(() => {}, 60000)', folder]);
  ends = [() => owner.kill(), () => user.kill(), () => rmSync(folder, { recursive: true })];
  const tryWith = (lock: string) => {
    rmSync(lockOf(folder), { force: true });
    symlinkSync(lock, lockOf(folder));
    prepareProfile(folder);
    return readlink(folder);
  };
  const host = hostname();
  expect(tryWith(`${host}-999999999`)).toBe('');
  // The process lives but has nothing to do with the folder, so its lock goes too.
  expect(tryWith(`${host}-${owner.pid}`)).toBe('');
  expect(() => tryWith(`${host}-${user.pid}`)).toThrow('open elsewhere');
  expect(() => tryWith('another-host-12')).toThrow('open elsewhere');
});
