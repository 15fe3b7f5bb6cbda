import { roomsStore } from '../roomsStore';

/** Goes to those who are in the room, and to what can be done with them. */
export function showMembers(): void {
  roomsStore.set({ tab: 'access' });
  // They are drawn first.
  requestAnimationFrame(() => document.querySelector('[data-r20a-members]')?.scrollIntoView());
}
