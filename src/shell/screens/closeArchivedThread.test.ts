// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest';
import type { Thread } from '../../engine/records/types';
import { connectedEngine, makeBot, makeThread } from '../engineState/testEngine';
import { offerNotice } from '../stores/offerNotice';
import { watchArchivedThreads } from './closeArchivedThread';
import { createNavigation } from './navigation';

// The store is shared by the tests of this file, so a notice left by one could satisfy the next.
beforeEach(() => offerNotice.set({ offer: null }));

/**
 * The order matters: navigation has to follow the selection before `b-2` is selected, or no tab
 * would be recorded for it. The watcher starts last, so its first check sees `b-2` as an open
 * thread that is not archived.
 */
async function setUp() {
  const { engine, calls, page } = await connectedEngine();
  calls.getThreadMetadata.mockResolvedValue({ title: 'Taxes', archivedAt: 5 });
  const profile = () => ({ capabilities: {} }) as never;
  const navigation = createNavigation({ engine, profile, isModernUi: () => true });
  engine.subscribe(() => navigation.onThreadSelected(engine.get().selection));
  engine.selectThread('b', 'b-2');
  const end = watchArchivedThreads(engine, navigation);
  const tabs = () => navigation.get().recentSelections.map(({ threadId }) => threadId);
  const updateThread = (values: Partial<Thread>) =>
    page.emit({
      type: 'bot',
      bot: makeBot('b', { tasks: [makeThread('b-2', values)] }),
      tasksPartial: true,
    });
  return { engine, navigation, end, tabs, updateThread };
}

it('leaves a thread that its bot archives, and shows a notice about the archive', async () => {
  const { engine, tabs, updateThread } = await setUp();
  updateThread({ archivedAt: 5 });
  expect(engine.get().selection).toEqual({ botId: 'b', threadId: 'b-main' });
  expect(tabs()).not.toContain('b-2');
  // The selection and the tab change before the first `await` in `closeArchivedThread()`, so they
  // are checked directly. The notice comes after it, and the watcher does not wait for it.
  await expect
    .poll(() => offerNotice.get().offer?.text)
    .toBe('The chat “Taxes” is in the archive.');
});

it('leaves a thread that was archived before the page started to watch it', async () => {
  const { engine, navigation, end, updateThread } = await setUp();
  end();
  updateThread({ archivedAt: 5 });
  expect(engine.get().selection?.threadId).toBe('b-2');
  // A new watcher has no earlier list of bots, so its first check treats the archived `b-2` as
  // newly archived.
  watchArchivedThreads(engine, navigation);
  expect(engine.get().selection?.threadId).toBe('b-main');
});

it('closes the tab of another archived thread without changing the open thread', async () => {
  const { engine, tabs, updateThread } = await setUp();
  engine.selectThread('a', 'a-main');
  updateThread({ archivedAt: 5 });
  expect([tabs(), engine.get().selection?.threadId]).toEqual([['a-main'], 'a-main']);
});

// The first case is skipped because of `automation`. In the second, the first update closes `b-2`
// and the loop selects it again; at the second update the earlier record already has `archivedAt:
// 5`, so the thread does not count as newly archived.
it.each<[string, Partial<Thread>[]]>([
  ['a run of a routine', [{ automation: true, archivedAt: 5 }]],
  [
    'a thread that was opened from the archive',
    [{ archivedAt: 5 }, { archivedAt: 5, waiting: true }],
  ],
])('keeps an archived thread open: %s', async (_, changes) => {
  const { engine, tabs, updateThread } = await setUp();
  for (const values of changes) {
    engine.selectThread('b', 'b-2');
    updateThread(values);
  }
  expect(tabs()).toContain('b-2');
  expect(engine.get().selection?.threadId).toBe('b-2');
});
