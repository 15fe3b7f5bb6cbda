import type { Selection } from '../../engineState/types';

let placed: Selection[] = [];

/**
 * The thread that is opened goes to the end of its list. Its tab stays where it is: the next press would
 * meet another one. What is new comes behind.
 */
export function placeTabs(threads: Selection[]): Selection[] {
  const isIn = (list: Selection[]) => (tab: Selection) =>
    list.some(({ threadId }) => threadId === tab.threadId);
  const isNew = isIn(placed);
  placed = [...placed.filter(isIn(threads)), ...threads.filter((tab) => !isNew(tab))];
  return placed;
}
