// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';

const key = 'draft';

async function reload() {
  // Clears the module's memory, such as `ownEdits`, while both storages keep their contents, just
  // as a page reload does.
  vi.resetModules();
  return (await import('./deviceStorage')).draftStorage;
}

function fill(storage: Storage): void {
  // Each power of two is tried once, from large to small, so hardly any space is left after the
  // text of one character.
  for (let size = 2 ** 23; size >= 1; size /= 2) {
    try {
      storage.setItem(`${size}`, 'x'.repeat(size));
    } catch {
      // The next text is half as long.
    }
  }
}

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
});

it('keeps a draft while the tab has no space, and does not bring it back once it is sent', async () => {
  fill(sessionStorage);
  (await reload()).write(key, 'half a thought');
  const page = await reload();
  expect(page.read(key)).toBe('half a thought');
  page.write(key, 'a whole thought');
  page.remove(key);
  expect((await reload()).read(key)).toBeNull();
});

it('removes the older copy of a sent draft that had no space anywhere', async () => {
  (await reload()).write(key, 'half');
  const page = await reload();
  expect(page.read(key)).toBe('half');
  fill(sessionStorage);
  fill(localStorage);
  page.write(key, 'half a thought, and much more');
  // Neither the new text nor its longer edits did fit, so both storages still hold the edits from
  // before. They compare equal, and the older copy on the device is removed too.
  page.remove(key);
  expect((await reload()).read(key)).toBeNull();
});

it('leaves the draft of another tab alone while the tab has no space', async () => {
  fill(sessionStorage);
  const page = await reload();
  page.write(key, 'of this tab');
  // This import stands for the other tab. Its edits replace those on the device, which then differ
  // from the ones `page` remembers.
  (await reload()).write(key, 'of the other tab');
  page.remove(key);
  expect((await reload()).read(key)).toBe('of the other tab');
});
