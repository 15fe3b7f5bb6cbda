import { roomsStore } from '../roomsStore';

/** Opens the access tab and scrolls to the members. */
export function showMembers(): void {
  roomsStore.set({ tab: 'access' });
  // The list of members renders in the next frame.
  requestAnimationFrame(() => document.querySelector('[data-r20a-members]')?.scrollIntoView());
}
