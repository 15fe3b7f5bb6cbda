/*
 * Checks, in a real temporary folder, that an engine's address reaches its file or a second engine
 * although the disk is full. A link to `/dev/full` makes the writes fail, so the system must have
 * that device.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { DataFolder } from './dataFolder';

const path = mkdtempSync(join(tmpdir(), 'tolva-folder-'));
const address = join(path, 'address');
const url = 'http://127.0.0.1:18899';

beforeEach(() => {
  mkdirSync(path, { recursive: true });
  writeFileSync(join(path, 'tolva.db'), 'a database');
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(path, { recursive: true, force: true });
});

it('writes its address once a full disk has room, but no longer after its release', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const folder = new DataFolder(path);
  // Every write to `/dev/full` fails as on a full disk.
  symlinkSync('/dev/full', address);
  folder.writeAddress(url);
  vi.advanceTimersByTime(60_000);
  // This removes only the link. The next try, at most 10 seconds later, then creates an ordinary
  // file.
  rmSync(address);
  vi.advanceTimersByTime(60_000);
  expect(readFileSync(address, 'utf8')).toBe(url);

  rmSync(address);
  symlinkSync('/dev/full', address);
  folder.writeAddress(url);
  folder.release();
  // A retry that was still waiting would create the file again within this minute.
  vi.advanceTimersByTime(60_000);
  expect(existsSync(address)).toBe(false);
});

it('shows a second engine the address of the first one, also while the disk is full', () => {
  const folder = new DataFolder(path);
  symlinkSync('/dev/full', address);
  folder.writeAddress(url);
  // A write on a full disk leaves an empty file.
  rmSync(address);
  writeFileSync(address, '');
  // The address comes from the name of the `address=…` file, which is read before the empty
  // `address`. The failed constructor throws before it would delete either.
  expect(() => new DataFolder(path)).toThrow(`: ${url}\n`);
  folder.release();
  expect(readdirSync(path).filter((name) => name.startsWith('address'))).toEqual([]);
});
