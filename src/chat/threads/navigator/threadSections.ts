import type { Thread } from '../../../engine/records/types';

const DAY = 86_400_000;

/** The threads of a bot's record, then those that only the pages hold. The record is kept up to
 * date by events, so it speaks for a thread that both know. */
export function mergeThreads(tasks: Thread[], loaded: Thread[]): Thread[] {
  const known = new Set(tasks.map(({ threadId }) => threadId));
  return [...tasks, ...loaded.filter(({ threadId }) => !known.has(threadId))];
}

export interface ThreadSections {
  pinned: Thread[];
  waiting: Thread[];
  working: Thread[];
  recent: Thread[];
  automations: Thread[];
  quiet: Thread[];
}

type Section = keyof ThreadSections;

function sectionOf(thread: Thread, isInFolder: boolean, now: number): Section | null {
  if (thread.automation) return 'automations';
  if (thread.pinned) return 'pinned';
  if (thread.waiting) return 'waiting';
  if (thread.busy) return 'working';
  if (now - (thread.updatedAt ?? thread.createdAt) > DAY) return 'quiet';
  return isInFolder ? null : 'recent';
}

/** Sorts threads by what they need from the user. What is recent shows only once: in its folder. */
export function sortThreads(
  threads: Thread[],
  folderIds: ReadonlySet<string>,
  now: number,
): ThreadSections {
  const sections: ThreadSections = {
    pinned: [],
    waiting: [],
    working: [],
    recent: [],
    automations: [],
    quiet: [],
  };
  for (const thread of threads) {
    const section = sectionOf(thread, folderIds.has(thread.projectId ?? ''), now);
    if (section) sections[section].push(thread);
  }
  return sections;
}
