import { useEffect } from 'react';
import type { Room } from '../../../engine/records/roomTypes';
import { flash } from '../../../shell/kit/flash';
import { findRoom, roomsStore, useRooms } from '../roomsStore';
import { loadEarlierMessages } from './loadEarlierMessages';

/** The number of messages that are shown above the target message as context. */
const CONTEXT_MESSAGES = 10;

const findMessage = (id: string) =>
  document.querySelector<HTMLElement>(`[data-r20a-msg="${CSS.escape(id)}"]`);

/** Scrolls to the target message of the room, and loads older messages until it is found. */
export function useScrollToMessage(
  { id: roomId, messages }: Room,
  shownCount: number,
  setShownCount: (count: number) => void,
): void {
  const targetMessageId = useRooms((state) => state.targetMessageId);
  const index = messages.findIndex(({ id }) => id === targetMessageId);
  const isLoaded = index >= 0;
  const isShown = isLoaded && messages.length - index <= shownCount;
  const firstId = messages[0]?.id;

  // biome-ignore lint/correctness/useExhaustiveDependencies: a refresh changes `firstId` and may have removed older messages
  useEffect(() => {
    const room = findRoom(roomId);
    if (room && targetMessageId !== null && !isLoaded)
      loadEarlierMessages(room, targetMessageId).catch(() => {});
  }, [roomId, targetMessageId, isLoaded, firstId]);

  useEffect(() => {
    if (isLoaded && !isShown) setShownCount(messages.length - index + CONTEXT_MESSAGES);
  });

  useEffect(() => {
    const message = targetMessageId !== null && isShown && findMessage(targetMessageId);
    if (!message) return;
    flash(message);
    // Pictures and frames above the message can load late and move it.
    const observer = new ResizeObserver(() => message.scrollIntoView({ block: 'center' }));
    observer.observe(message.parentElement ?? message);
    // Stops following the message when the user interacts with the page.
    const listeners = new AbortController();
    const { signal } = listeners;
    const clearTarget = () => roomsStore.set({ targetMessageId: null });
    for (const gesture of ['wheel', 'pointerdown', 'keydown']) {
      window.addEventListener(gesture, clearTarget, { signal, capture: true });
    }
    return () => {
      observer.disconnect();
      listeners.abort();
    };
  }, [targetMessageId, isShown]);
}
