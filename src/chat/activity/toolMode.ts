import { useSyncExternalStore } from 'react';
import { deviceStorage } from '../../engine/deviceStorage';

export { toolActivityModeFor } from '../../shell/device/capabilities';

export type ToolActivityMode = 'compact' | 'hidden' | 'detailed';

export const TOOL_ACTIVITY_MODE_KEY = 'tolva_tool_activity_mode';

const asMode = (value: unknown): ToolActivityMode =>
  value === 'hidden' || value === 'detailed' ? value : 'compact';

let known: ToolActivityMode | null = null;
const listeners = new Set<() => void>();

function readMode(): ToolActivityMode {
  known ??= asMode(deviceStorage.read(TOOL_ACTIVITY_MODE_KEY));
  return known;
}

function subscribe(listener: () => void): () => void {
  const onStorage = ({ key }: StorageEvent) => {
    if (key !== TOOL_ACTIVITY_MODE_KEY) return;
    known = null;
    listener();
  };
  listeners.add(listener);
  window.addEventListener('storage', onStorage);
  return () => {
    listeners.delete(listener);
    window.removeEventListener('storage', onStorage);
  };
}

/** How much of a bot's work the chat shows; the same in all tabs. */
export const useToolActivityMode = (): ToolActivityMode =>
  useSyncExternalStore(subscribe, readMode);

export function setToolActivityMode(mode: ToolActivityMode): void {
  known = asMode(mode);
  deviceStorage.write(TOOL_ACTIVITY_MODE_KEY, known);
  for (const listener of listeners) listener();
}
