import { EngineClient } from '../../engine/client/EngineClient';
import type { ComputersOverview } from '../../engine/computersOverview';
import { type DeviceStorage, deviceStorage, tabStorage } from '../../engine/deviceStorage';
import { isLoopbackHost } from '../../engine/hosts';
import type { EventStreamHandle, EventStreamHandlers } from '../../engine/stream/openEventStream';
import { clearPendingInvite } from '../device/pendingInvites';
import type { NextFrame } from './live/deltaBuffer';

/**
 * What the engine state uses from the browser and the network. Each part can be replaced, for
 * example in tests.
 */
export interface EngineEnvironment {
  createClient(onAuthLost: (path: string) => void): EngineClient;
  clearPendingInvite(): void;
  isDeviceOffline(): boolean;
  device: DeviceStorage;
  tab: DeviceStorage;
  now(): number;
  nextFrame: NextFrame;
}

/**
 * What the part of the engine state that loads after the first screen uses from the network.
 * Tests can replace it too.
 */
export interface DeferredEnvironment {
  openStream(handlers: EventStreamHandlers): EventStreamHandle;
  cloudLogout(): Promise<{ ok: boolean; status: number }>;
  readComputersOverview(): Promise<ComputersOverview>;
}

/**
 * In ms. Streamed text renders in every second frame of a 60 Hz screen. A higher rate would not
 * be visible, and each render takes time.
 */
const minFrameIntervalMs = 25;
let lastFrameAt = 0;

/**
 * Runs a function in the next animation frame. Hidden pages get no animation frames, so they use
 * a timer.
 */
const nextFrame: NextFrame = (call) => {
  if (document.visibilityState === 'hidden') {
    const timer = setTimeout(call);
    return () => clearTimeout(timer);
  }
  const draw = (now: number) => {
    if (now - lastFrameAt < minFrameIntervalMs) {
      frame = requestAnimationFrame(draw);
      return;
    }
    lastFrameAt = now;
    call();
  };
  let frame = requestAnimationFrame(draw);
  return () => cancelAnimationFrame(frame);
};

export const browserEnvironment: EngineEnvironment = {
  createClient: (onAuthLost) => new EngineClient(onAuthLost),
  clearPendingInvite: () => clearPendingInvite(),
  // An engine on the same machine is reachable without a network.
  isDeviceOffline: () => !isLoopbackHost() && navigator.onLine === false,
  device: deviceStorage,
  tab: tabStorage,
  now: () => Date.now(),
  nextFrame,
};
