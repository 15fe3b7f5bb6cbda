/*
 * Tests the pure decisions behind the composer: what Enter does, which files may be attached or
 * pasted, when sending is allowed, which hint is shown and what the suggestion lists contain. The
 * functions get plain objects cast to DOM types, so no component is rendered. Most tests start
 * from a neutral base object and change single fields of it.
 */
import type { KeyboardEvent } from 'react';
import { expect, it } from 'vitest';
import { makeBot, makeMessage } from '../shell/engineState/testEngine';
import { getPastedFiles } from '../shell/kit/pastedFiles';
import { validateFiles } from './attachmentRules';
import { getEnterAction } from './enterAction';
import { getComposerHint, isSendAllowed } from './sendRules';
import { getSlashSuggestions, mentionSuggestions } from './suggestions/getSuggestions';

const plain = { isEmpty: false, isComposing: false, sendsWithModifier: false };
const withModifier = { ...plain, sendsWithModifier: true };

// With `sendsWithModifier`, a bare Enter is left to the field, except when the field is empty,
// where it is swallowed. A composing event and `keyCode` 229 each suffice on their own to leave
// the key alone.
it.each([
  ['Enter', {}, plain, 'send'],
  ['Enter', { shiftKey: true }, plain, 'leave'],
  ['Enter', {}, withModifier, 'leave'],
  ['Enter', { ctrlKey: true }, withModifier, 'send'],
  ['Enter', { metaKey: true }, withModifier, 'send'],
  ['Enter', {}, { ...withModifier, isEmpty: true }, 'swallow'],
  ['Enter', { shiftKey: true }, { ...plain, isEmpty: true }, 'leave'],
  ['Enter', { isComposing: true }, plain, 'leave'],
  ['Enter', { keyCode: 229 }, plain, 'leave'],
  ['a', {}, plain, 'leave'],
] as const)('pressing %s with %j in the state %j: %s', (key, event, state, action) => {
  // The event's fields appear both on the event and on `nativeEvent`, so the test holds whichever
  // of the two `getEnterAction` reads.
  const pressed = { key, ...event, nativeEvent: event } as KeyboardEvent<HTMLTextAreaElement>;
  expect(getEnterAction(pressed, state)).toBe(action);
});

/**
 * A plain object can claim a size of 100 MiB without allocating it.
 */
const file = (name: string, type: string, size: number) => ({ name, type, size }) as File;
const mib = 1024 * 1024;

it('takes the first ten chosen files, without those over the size limit', () => {
  const { accepted, tooLarge } = validateFiles([
    file('fits.png', 'image/PNG', 10 * mib),
    file('large.png', 'image/png', 10 * mib + 1),
    file('drawing.svg', 'image/svg+xml', 10 * mib + 1),
    file('film.mp4', 'video/mp4', 100 * mib + 1),
    ...Array.from({ length: 8 }, () => file('more', '', 1)),
  ]);
  expect(tooLarge).toEqual(['large.png', 'film.mp4']);
  // Twelve files go in and the first ten count: four named ones and six of the eight called
  // "more". Two are too large, which leaves eight. The SVG passes at one byte over 10 MiB, so it
  // isn't held to the picture limit.
  expect(accepted.map(({ name }) => name).slice(0, 3)).toEqual(['fits.png', 'drawing.svg', 'more']);
  expect(accepted).toHaveLength(8);
});

it('pastes copied table text as text, and a picture as a file', () => {
  const files = [file('image.png', 'image/png', 1)] as unknown as FileList;
  const paste = (...types: string[]) => getPastedFiles({ files, types } as unknown as DataTransfer);
  // Plain text together with HTML marks copied text, so its picture is dropped. HTML without plain
  // text keeps the picture.
  expect(paste('text/plain', 'text/html', 'Files')).toEqual([]);
  expect(paste('text/html', 'Files')).toHaveLength(1);
});

const free = {
  hasContent: true,
  isOffline: false,
  isUploading: false,
  hasNoModel: false,
  isStarterBlocked: false,
};

// Being offline lifts the block of a running upload and of a missing model, but not that of
// missing content.
it.each([
  [{}, true],
  [{ hasContent: false }, false],
  [{ isUploading: true }, false],
  [{ hasNoModel: true }, false],
  [{ isStarterBlocked: true }, false],
  [{ hasNoModel: true, isUploading: true, isOffline: true }, true],
  [{ hasContent: false, isOffline: true }, false],
])('with %j sending is allowed: %s', (change, isAllowed) => {
  expect(isSendAllowed({ ...free, ...change })).toBe(isAllowed);
});

it('shows the hint for the most important reason', () => {
  const idle = { ...free, worksUntilDone: false, isBusy: false };
  // Ordered from the weakest reason to the strongest. Step `at` holds all reasons up to that
  // index, so step 2 is busy, uploading and offline together. Each added reason must produce a
  // hint not seen before.
  const reasons = ['isBusy', 'isUploading', 'isOffline', 'worksUntilDone', 'hasNoModel'];
  const hints = reasons.map((_, at) => {
    const held = Object.fromEntries(reasons.slice(0, at + 1).map((name) => [name, true]));
    return getComposerHint({ ...idle, ...held });
  });
  expect(new Set(hints).size).toBe(reasons.length);
  expect(getComposerHint(idle)).toBeNull();
});

it('suggests only available slash commands and enabled skills', () => {
  const skill = { description: 'Weekly', enabled: true, warnings: [] };
  const skills = [
    { ...skill, name: 'Tax  report' },
    { ...skill, name: 'Off', enabled: false },
  ];
  const callbacks = { onAttach: () => {}, onTeach: () => {} };
  const items = getSlashSuggestions(skills, callbacks);
  expect(items.map(({ id }) => id)).toEqual(['find', 'attach', 'teach', 'skill:Tax  report']);
  // The two spaces in the name become a single hyphen in the inserted text, while the id above
  // keeps the name unchanged.
  expect(items.at(-1)).toMatchObject({ insert: '/Tax-report', hint: 'Weekly' });
});

it('suggests the other bots and the newest file of each name for a mention', () => {
  const message = (id: string, ...names: string[]) =>
    makeMessage(id, 0, {
      attachments: names.map((name) => ({ kind: 'file', name, path: `${id}/${name}` })),
    });
  const bots = [makeBot('a'), makeBot('b', { name: 'Mira "M" Li' })];
  const items = mentionSuggestions(bots, 'a', [
    message('old', 'x.txt', 'y.txt'),
    message('new', 'x.txt'),
  ]);
  // Messages run from old to new, so `x.txt` resolves to the path in "new". Bot "a" is the current
  // one and is left out. A name with spaces is inserted in quotes, hence its own quotes are
  // removed.
  expect(items.map(({ id, insert }) => [id, insert])).toEqual([
    ['bot:b', '@"Mira M Li"'],
    ['file:new/x.txt', '@x.txt'],
    ['file:old/y.txt', '@y.txt'],
  ]);
});
