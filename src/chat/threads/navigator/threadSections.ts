import type { Thread } from '../../../engine/records/types';

const DAY_MS = 86_400_000;

export interface ThreadSections {
  pinned: Thread[];
  waiting: Thread[];
  working: Thread[];
  recent: Thread[];
  automations: Thread[];
  quiet: Thread[];
}

type Section = keyof ThreadSections;

function getSection(thread: Thread, isInFolder: boolean, now: number): Section | null {
  if (thread.automation) return 'automations';
  if (thread.pinned) return 'pinned';
  if (thread.waiting) return 'waiting';
  if (thread.busy) return 'working';
  if (now - (thread.updatedAt ?? thread.createdAt) > DAY_MS) return 'quiet';
  return isInFolder ? null : 'recent';
}

/**
 * Groups threads by what they need from the user. Recent threads in a folder are left out,
 * because the folder already lists them.
 */
export function groupThreads(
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
    const section = getSection(thread, folderIds.has(thread.projectId ?? ''), now);
    if (section) sections[section].push(thread);
  }
  return sections;
}
