import { createStore } from '../../engine/store';

interface Slot {
  name: string;
  priority: number;
}

interface Slots {
  byDevice: Record<string, Slot[]>;
  /**
   * The ids of devices whose card the user has closed. They are forgotten when the page is
   * reloaded.
   */
  dismissed: string[];
}

/** The places of a page that can ask about a new device. Only one of them does. */
export const newDeviceSlots = createStore<Slots>({ byDevice: {}, dismissed: [] });

/** Returns a function that removes the slot. */
export function registerSlot(deviceId: string, slot: Slot): () => void {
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
  const slots = byDevice[deviceId] ?? [];
  const highest = Math.max(...slots.map(({ priority }) => priority));
  return slots.find(({ priority }) => priority === highest)?.name ?? null;
}
