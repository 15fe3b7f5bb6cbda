import { createStore } from '../../engine/store';

interface Slot {
  name: string;
  priority: number;
}

interface Slots {
  byDevice: Record<string, Slot[]>;
  /** Until the page is loaded again. */
  dismissed: string[];
}

/** Several places of a page offer to ask about the same new device; one of them does. */
export const newDeviceSlots = createStore<Slots>({ byDevice: {}, dismissed: [] });

/** Gives the way to take the place back. */
export function offerSlot(deviceId: string, slot: Slot): () => void {
  const change = (added: Slot[]) =>
    newDeviceSlots.set(({ byDevice }) => {
      const others = (byDevice[deviceId] ?? []).filter(({ name }) => name !== slot.name);
      return { byDevice: { ...byDevice, [deviceId]: [...others, ...added] } };
    });
  change([slot]);
  return () => change([]);
}

export const dismissNewDevice = (deviceId: string): void =>
  newDeviceSlots.set(({ dismissed }) => ({ dismissed: [...dismissed, deviceId] }));

export function activeNewDeviceSlot(
  deviceId: string,
  { byDevice, dismissed }: Slots = newDeviceSlots.get(),
): string | null {
  if (dismissed.includes(deviceId)) return null;
  const offered = byDevice[deviceId] ?? [];
  const highest = Math.max(...offered.map(({ priority }) => priority));
  return offered.find(({ priority }) => priority === highest)?.name ?? null;
}
