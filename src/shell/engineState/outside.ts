import { EngineClient } from '../../engine/client/EngineClient';
import type { ComputersOverview } from '../../engine/computersOverview';
import { type DeviceStorage, deviceStorage, tabStorage } from '../../engine/deviceStorage';
import { isLoopbackHost } from '../../engine/hosts';
import type { EventStreamHandle, EventStreamHandlers } from '../../engine/stream/openEventStream';
import { clearPendingInvite } from '../device/pendingInvites';
import type { NextFrame } from './live/pieces';

/** Everything that the engine state reaches outside itself; each part can be replaced. */
export interface EngineOutside {
  createClient(onAuthLost: (path: string) => void): EngineClient;
  clearPendingInvite(): void;
  isDeviceOffline(): boolean;
  device: DeviceStorage;
  tab: DeviceStorage;
  now(): number;
  nextFrame: NextFrame;
}

/** The same for what comes after the first conversation stands. */
export interface LaterOutside {
  openStream(handlers: EventStreamHandlers): EventStreamHandle;
  cloudLogout(): Promise<{ ok: boolean; status: number }>;
  readComputersOverview(): Promise<ComputersOverview>;
}

/**
 * Text that streams in is drawn in every second frame of a usual screen: nobody sees more, and
 * each drawing lays out, paints and scrolls the page.
 */
const leastPauseMs = 25;
let lastDrawing = 0;

/** A hidden page draws no frames. */
const nextFrame: NextFrame = (call) => {
  if (document.visibilityState === 'hidden') {
    const timer = setTimeout(call);
    return () => clearTimeout(timer);
  }
  const draw = (now: number) => {
    if (now - lastDrawing < leastPauseMs) {
      frame = requestAnimationFrame(draw);
      return;
    }
    lastDrawing = now;
    call();
  };
  let frame = requestAnimationFrame(draw);
  return () => cancelAnimationFrame(frame);
};

export const browserOutside: EngineOutside = {
  createClient: (onAuthLost) => new EngineClient(onAuthLost),
  clearPendingInvite: () => clearPendingInvite(),
  // An engine on the same machine is in reach without any network.
  isDeviceOffline: () => !isLoopbackHost() && navigator.onLine === false,
  device: deviceStorage,
  tab: tabStorage,
  now: () => Date.now(),
  nextFrame,
};
