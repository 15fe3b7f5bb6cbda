/*
 * Runs the version functions of the canvas together with the real reducer, but without the hook.
 * Generated messages go through getVersionsToOpen into an open canvas state, which
 * getUpdatedVersions then compares with a longer thread.
 */
import { expect, it } from 'vitest';
import type { CanvasOpenRequest } from '../../content/canvas/artifacts';
import { canvasReducer, initialCanvasState } from '../../content/canvas/panelState';
import { makeMessage } from '../../shell/engineState/testEngine';
import { getUpdatedVersions, getVersionsToOpen } from './useCanvas';

const page = (version: number) => `<p>${version}</p>`;
/**
 * Message m1 holds page 1, m2 holds page 2 and so on, so a version number is also a position in
 * the thread.
 */
const thread = (count: number) =>
  Array.from({ length: count }, (_, at) =>
    makeMessage(`m${at + 1}`, at, { text: `\`\`\`html\n${page(at + 1)}\n\`\`\`` }),
  );

function open(count: number, version: number, more: Partial<CanvasOpenRequest> = {}) {
  const versions = getVersionsToOpen(thread(count), { kind: 'html', code: page(version), ...more });
  // If nothing can be opened, spreading null adds nothing and the empty defaults remain in the
  // action.
  return canvasReducer(initialCanvasState, { type: 'open', artifacts: [], id: '', ...versions });
}
const versionsOf = ({ artifacts }: ReturnType<typeof open>) =>
  artifacts.map(({ version }) => version);

it('opens the newest twenty versions, with a requested older one in front', () => {
  const newest = open(25, 25);
  // Of 25 versions the window keeps 6 to 25, so version 25 has index 19.
  expect([newest.index, versionsOf(newest)[0]]).toEqual([19, 6]);
  const old = open(25, 3);
  // Version 3 lies before the window and takes the place of version 6, so the list still has 20
  // entries: 3, then 7 to 25.
  expect([old.index, ...versionsOf(old).slice(0, 2), versionsOf(old).length]).toEqual([
    0, 3, 7, 20,
  ]);
});

it('adds new versions from the thread and keeps the state key of an app', () => {
  const state = open(3, 3, { stateKey78: 'app:trip' });
  expect(getUpdatedVersions(thread(3), state)).toBeNull();
  const next = getUpdatedVersions(thread(4), state);
  // Keys are carried over by artifact id, so the new fourth version gets none.
  expect(next?.map(({ trustedStateKey78 }) => trustedStateKey78)).toEqual([
    undefined,
    undefined,
    'app:trip',
    undefined,
  ]);
  expect(open(3, 3, { stateKey78: 'other' }).artifacts[2]?.trustedStateKey78).toBeUndefined();
});

it('does not update a page that is not in the thread', () => {
  // Page 99 is in no message, so the open page must not be swapped for versions 1 to 4.
  expect(getUpdatedVersions(thread(4), open(3, 99))).toBeNull();
});
