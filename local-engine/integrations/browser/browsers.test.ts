import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, mkdtempSync, readlinkSync, rmSync, symlinkSync } from 'node:fs';
import { hostname, tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { workspaceOf } from '../../context';
import { TestEngine } from '../../testEngine';
import { prepareProfile } from './browserProfile';
import { Browsers } from './browsers';
import { TestSite } from './testSite';
import { TestViewer } from './testViewer';

let ends: (() => unknown)[] = [];
afterEach(async () => {
  for (const end of ends.reverse()) await end();
  ends = [];
});

const getLockPath = (folder: string) => join(folder, 'SingletonLock');

const isHome = (data: object) => JSON.stringify(data).includes('Home');

test('an idle browser sleeps, can be used again after a crash and is removed with its bot', async () => {
  const site = await TestSite.open({ '/': '<title>Home</title>' });
  let tolva = await TestEngine.start();
  ends = [() => site.close(), () => tolva.remove()];
  await tolva.call('PATCH', '/api/config', { browserEngine: { egress: { localNetwork: true } } });
  const { id } = await tolva.mainBot();
  const folder = join(tolva.folder, 'browsers', id);
  const browser = tolva.engine.browsers.getOrCreate(workspaceOf(tolva.engine, 'local'), id);
  const { active } = await browser.open();
  await active.page.goto(site.urlOf('/'));
  const advanceAndCloseIdle = (minutes: number) => {
    tolva.engine.clock.advance(minutes * 60_000);
    tolva.engine.browsers.closeIdle();
  };

  // The browser is not closed while it has a viewer or a person controls it.
  const viewer = await TestViewer.open(tolva, id);
  await viewer.next('tabs', isHome);
  advanceAndCloseIdle(11);
  await viewer.next('heartbeat');
  await viewer.take();
  viewer.close();
  await expect.poll(() => browser.viewers.isWatched, { timeout: 50_000 }).toBe(false);
  advanceAndCloseIdle(11);
  expect(browser.isOpen).toBe(true);
  browser.control.release();
  advanceAndCloseIdle(9);
  expect(browser.isOpen).toBe(true);
  advanceAndCloseIdle(2);
  await expect.poll(() => browser.isOpen, { timeout: 50_000 }).toBe(false);

  // A new viewer gets the last page again, also after a restart of the engine.
  const second = await TestViewer.open(tolva, id);
  await second.next('url', ({ url }) => url === site.urlOf('/'));
  await tolva.call('PATCH', '/api/config', { features: { browser: false } });
  tolva.engine.browsers.closeIdle();
  expect(await second.next('error')).toEqual({ asleep: true });
  await tolva.call('PATCH', '/api/config', { features: { browser: true } });
  tolva = await tolva.restart();
  const { engine } = tolva;
  const next = await TestViewer.open(tolva, id);
  await next.next('url', ({ url }) => url === site.urlOf('/'));
  process.kill(Number(readlinkSync(getLockPath(folder)).split('-').at(-1)), 'SIGKILL');
  expect(await next.next('error')).toMatchObject({ retryable: true });
  await engine.browsers.remove(id);
  expect(existsSync(folder)).toBe(false);
});

test('without a free place an idle browser sleeps; one in use is waited for, and viewers read why', async () => {
  const tolva = await TestEngine.start();
  const browsers = new Browsers(join(tolva.folder, 'browsers'), 1);
  Object.assign(tolva.engine, { browsers });
  ends = [() => tolva.remove(), () => browsers.closeAll()];
  const { body } = await tolva.call<{ bots: { id: string }[] }>('GET', '/api/bots');
  const w = workspaceOf(tolva.engine, 'local');
  const [first, second] = body.bots.slice(0, 2).map(({ id }) => browsers.getOrCreate(w, id));
  if (!first || !second) throw new Error('The workspace has too few bots.');
  await first.open();
  await second.open();
  expect([first.isOpen, second.isOpen]).toEqual([false, true]);

  await second.setPersonControl(true);
  const opening = first.open();
  const viewer = await TestViewer.open(tolva, body.bots[0]?.id ?? '');
  expect(await viewer.next('error')).toMatchObject({
    message: expect.stringContaining('in use right now (1)'),
    retryable: true,
  });
  expect(first.isOpen).toBe(false);
  await second.setPersonControl(false);
  await opening;
  expect([first.isOpen, second.isOpen]).toEqual([true, false]);
});

function readlink(folder: string): string {
  try {
    return readlinkSync(getLockPath(folder));
  } catch {
    return '';
  }
}

test('removes the lock of a browser profile only if its owner has ended', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tolva-profile-'));
  const owner: ChildProcess = spawn('sleep', ['60']);
  const user: ChildProcess = spawn(process.execPath, ['-e', 'setTimeout(() => {}, 60000)', folder]);
  ends = [() => owner.kill(), () => user.kill(), () => rmSync(folder, { recursive: true })];
  const prepareWithLock = (lock: string) => {
    rmSync(getLockPath(folder), { force: true });
    symlinkSync(lock, getLockPath(folder));
    prepareProfile(folder);
    return readlink(folder);
  };
  const host = hostname();
  expect(prepareWithLock(`${host}-999999999`)).toBe('');
  expect(prepareWithLock(`${host}-${owner.pid}`)).toBe('');
  expect(() => prepareWithLock(`${host}-${user.pid}`)).toThrow('open elsewhere');
  expect(() => prepareWithLock('another-host-12')).toThrow('open elsewhere');
});
