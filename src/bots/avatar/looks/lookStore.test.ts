// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';
import { getMascotLook, readMascotLooks, saveMascotLook } from './lookStore';
import { currentMascotPack, setMascotPack } from './packStore';

const key = 'tolva-r18-mascots-v1';
/**
 * `AAAA` decodes to three bytes, so only the image type decides whether this photo is accepted.
 */
const photo = (type: string) => `data:image/${type};base64,AAAA`;

// All tests share one `localStorage`, so it is emptied before each of them.
beforeEach(() => localStorage.clear());

it('reads the valid looks of a damaged store, and repairs it with the next save', () => {
  const look = { face: 'owl', color: 'teal' };
  localStorage.setItem(
    key,
    JSON.stringify({
      plain: look,
      noFace: { face: 'dragon', color: 'teal' },
      noColor: { face: 'owl', color: 'mauve' },
      nothing: null,
      gif: { ...look, custom: { kind: 'photo', src: photo('gif'), style: 'original' } },
      oldStyle: { ...look, custom: { kind: 'photo', src: photo('webp'), style: 'sepia' } },
      tooBig: {
        ...look,
        custom: { kind: 'photo', src: `data:image/png;base64,${'A'.repeat(65_600)}` },
      },
      script: { ...look, custom: { kind: 'svg', svg: '<svg><script>1</script></svg>' } },
      lion: { ...look, custom: { kind: 'lion', id: 'lion-rose', extra: 1 } },
    }),
  );
  // An unknown face or colour drops the whole entry, but an invalid picture costs only the
  // picture. The 65,600 characters of `tooBig` stand for 49,200 bytes, just over the limit of
  // 49,152.
  const expected = {
    plain: look,
    gif: look,
    oldStyle: { ...look, custom: { kind: 'photo', src: photo('webp'), style: 'editorial' } },
    tooBig: look,
    script: look,
    lion: { ...look, custom: { kind: 'lion', id: 'lion-rose' } },
  };
  expect(Object.fromEntries(readMascotLooks())).toEqual(expected);

  // A save writes back the validated map with the new entry, so the damaged entries disappear from
  // storage.
  expect(saveMascotLook('new', { face: 'cat', color: 'red' })).toBe(true);
  expect(JSON.parse(localStorage.getItem(key) ?? '')).toEqual({
    ...expected,
    new: { face: 'cat', color: 'red' },
  });
});

// Three of these values are valid JSON but not a record; `{` does not even parse.
it.each(['[]', 'null', '{', '7'])('reads no looks from the invalid value %s', (text) => {
  localStorage.setItem(key, text);
  expect(readMascotLooks().size).toBe(0);
});

it('reports that a look could not be saved', () => {
  const listener = vi.fn();
  window.addEventListener('tolva:mascot-r18', listener);
  // The method is replaced on the prototype, because a property set on `localStorage` itself would
  // become a stored item.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  expect(saveMascotLook('bot', { face: 'cat', color: 'red' })).toBe(false);
  expect(saveMascotLook('', { face: 'cat', color: 'red' })).toBe(false);
  expect(getMascotLook('bot')).toBeNull();
  // The event follows only a successful save, so neither the full storage nor the empty id
  // triggers it.
  expect(listener).not.toHaveBeenCalled();
  window.removeEventListener('tolva:mascot-r18', listener);
});

it('a pack in the URL overrides the stored pack', () => {
  expect(currentMascotPack()).toBe('zoo');
  setMascotPack('toys');
  expect(currentMascotPack('?mascotPack=marks')).toBe('marks');
  // `wood` is not a known pack, so the stored choice counts.
  expect(currentMascotPack('?mascotPack=wood')).toBe('toys');
});
