import { useEffect } from 'react';
import type { Room } from '../../../engine/records/roomTypes';
import { flash } from '../../../shell/kit/flash';
import { findRoom, roomsStore, useRooms } from '../roomsStore';
import { loadEarlier } from './loadEarlier';

/** What stands above a message helps to understand it. */
const LITTLE = 10;

const findMessage = (id: string) =>
  document.querySelector<HTMLElement>(`[data-r20a-msg="${CSS.escape(id)}"]`);

/** Brings the message that somebody has asked for into view, however long ago it was said. */
export function useSought(
  { id: roomId, messages }: Room,
  shown: number,
  show: (count: number) => void,
): void {
  const soughtId = useRooms((state) => state.soughtId);
  const at = messages.findIndex(({ id }) => id === soughtId);
  const isKnown = at >= 0;
  const isShown = isKnown && messages.length - at <= shown;
  const firstId = messages[0]?.id;

  // biome-ignore lint/correctness/useExhaustiveDependencies: a refresh may have left out what was loaded
  useEffect(() => {
    const room = findRoom(roomId);
    if (room && soughtId !== null && !isKnown) loadEarlier(room, soughtId).catch(() => {});
  }, [roomId, soughtId, isKnown, firstId]);

  useEffect(() => {
    if (isKnown && !isShown) show(messages.length - at + LITTLE);
  });

  useEffect(() => {
    const message = soughtId !== null && isShown && findMessage(soughtId);
    if (!message) return;
    flash(message);
    // Pictures and pages above it find their height when they come, however late.
    const observer = new ResizeObserver(() => message.scrollIntoView({ block: 'center' }));
    observer.observe(message.parentElement ?? message);
    // From then on the reader leads.
    const reading = new AbortController();
    const { signal } = reading;
    const leave = () => roomsStore.set({ soughtId: null });
    for (const gesture of ['wheel', 'pointerdown', 'keydown']) {
      window.addEventListener(gesture, leave, { signal, capture: true });
    }
    return () => {
      observer.disconnect();
      reading.abort();
    };
  }, [soughtId, isShown]);
}
