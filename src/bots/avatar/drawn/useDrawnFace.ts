import { type ComponentType, useSyncExternalStore } from 'react';
import { currentMascotPack } from '../looks/packStore';
import type { DrawnFaceProps } from './DrawnFace';

let loaded: ComponentType<DrawnFaceProps> | null = null;
let isLoading = false;
const waiting = new Set<() => void>();

async function load(): Promise<void> {
  if (isLoading) return;
  isLoading = true;
  try {
    loaded = (await import('./DrawnFace')).DrawnFace;
    for (const notify of waiting) notify();
  } catch {
    // The next face that is shown asks again.
    isLoading = false;
  }
}

// Who chose drawn faces sees them in the first paint: they load while the bots are asked for.
if (!['lumi', 'portraits'].includes(currentMascotPack())) load();

function subscribe(notify: () => void): () => void {
  waiting.add(notify);
  if (!loaded) load();
  return () => waiting.delete(notify);
}

/** The component that draws faces, once it is there. Most people never need it. */
export const useDrawnFace = () => useSyncExternalStore(subscribe, () => loaded);
