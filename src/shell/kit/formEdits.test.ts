/*
 * Checks how a user's unsaved edits are combined with saved values that change at the same time.
 * `changeForm` builds the edits, `mergeForm` lays them over newer saved values, `isContested`
 * finds real conflicts, and `removeSaved` keeps what was typed during a request. The form cases
 * start from the same `saved` object, while lists are merged on their own by `mergeList`.
 */
import { expect, it } from 'vitest';
import {
  changeForm,
  type FormEdits,
  isContested,
  isEdited,
  mergeForm,
  mergeList,
  removeSaved,
} from './formEdits';

const saved = { name: 'News', task: 'Read', provider: 'a', model: 'a1' };
type Form = typeof saved;
const groups = [['provider', 'model']] as const;
const noEdits: FormEdits<Form> = { before: {}, typed: {} };
/**
 * Replays the changes in order, each on the edits left by the one before, as typing does.
 */
const edit = (...changes: Partial<Form>[]) =>
  changes.reduce((edits, change) => changeForm(saved, edits, change, groups), noEdits);

// Columns: title, the user's changes, what was saved elsewhere, and the expected fields. In the
// group case, typing model `a2` also records provider `a`, so the later provider `b` cannot be
// paired with it.
it.each<[string, Partial<Form>[], Partial<Form>, Partial<Form>]>([
  ['keeps a changed field', [{ name: 'Own' }], { name: 'Other' }, { name: 'Own' }],
  ['takes over other fields', [{ name: 'Own' }], { task: 'Other' }, { name: 'Own', task: 'Other' }],
  [
    'takes over a reverted field',
    [{ name: 'Own' }, { name: 'News' }],
    { name: 'B' },
    { name: 'B' },
  ],
  [
    'never mixes the fields of a group',
    [{ model: 'a2' }],
    { provider: 'b', model: 'b1' },
    { provider: 'a', model: 'a2' },
  ],
  ['takes over a whole group', [{ name: 'Own' }], { model: 'a3' }, { name: 'Own', model: 'a3' }],
])('%s when the saved values change', (_, changes, elsewhere, merged) => {
  const latest = { ...saved, ...elsewhere };
  expect(mergeForm(latest, edit(...changes), groups)).toEqual({ ...latest, ...merged });
});

it.each<[string, string, boolean]>([
  ['Own', 'News', false],
  ['Own', 'Other', true],
  ['Other ', 'Other', false],
  ['News', 'Other', false],
])('typed "%s" and saved "%s": the user has to choose: %s', (name, savedName, isAsked) => {
  const latest = { ...saved, name: savedName };
  // `Draft` comes first to show that `before` stays `News` through further typing. Typing `News`
  // again therefore counts as no change, and `Other ` equals `Other` once trimmed.
  expect(isContested(latest, edit({ name: 'Draft' }, { name }), 'name')).toBe(isAsked);
  expect(isContested(latest, edit({ task: 'Own' }), 'name')).toBe(false);
});

it('after saving, only what was typed during the request is unsaved', () => {
  const sent = edit({ name: 'Own', task: 'Own' });
  const values = mergeForm(saved, sent, groups);
  expect(isEdited(removeSaved(sent, sent, values))).toBe(false);
  // `News` is the old saved value, but `Own` has been sent by now. Going back must count as an
  // edit against `Own`, or it would be lost.
  const later = changeForm(saved, sent, { name: 'News' }, groups);
  const left = removeSaved(later, sent, values);
  expect(isEdited(left)).toBe(true);
  expect(mergeForm(values, left, groups)).toEqual({ ...values, name: 'News' });
});

// In the second case `a` was removed by the user, `other` was added elsewhere and `own` by the
// user, which gives `b`, `other`, `own`. In the first, the saved list is unchanged, so the typed
// order is taken as it is.
it.each([
  [
    ['a', 'b'],
    ['a', 'b'],
    ['b', 'a', 'c'],
    ['b', 'a', 'c'],
  ],
  [
    ['a', 'b', 'other'],
    ['a', 'b'],
    ['b', 'own'],
    ['b', 'other', 'own'],
  ],
  [['b'], ['a', 'b'], ['a', 'b', 'own'], ['b', 'own']],
])('saved list %j, opened as %j and changed to %j: %j', (latest, before, typed, merged) => {
  expect(mergeList(latest, before, typed)).toEqual(merged);
});
