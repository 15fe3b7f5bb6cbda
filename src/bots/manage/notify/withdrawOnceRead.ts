import type { WorkspaceStore } from '../../../shell/stores/types';

/** What nobody has seen by then waits in the inbox. */
const seenWithinMs = 15_000;

/** Takes the notice of an answer back once the answer has been read, also on another device. */
export function withdrawOnceRead(
  { get, subscribe }: Pick<WorkspaceStore, 'get' | 'subscribe'>,
  threadId: string,
  withdraw: () => void,
): void {
  const isWaiting = () =>
    get().inbox.some(({ read, origin }) => !read && origin?.threadId === threadId);
  let hasWaited = isWaiting();
  const end = () => {
    stop();
    clearTimeout(timer);
    withdraw();
  };
  const stop = subscribe(() => {
    if (isWaiting()) hasWaited = true;
    else if (hasWaited) end();
  });
  // What another device has shown as it came never waits there.
  const timer = setTimeout(() => {
    if (!isWaiting() && get().inboxError === null) end();
  }, seenWithinMs);
}
