/*
 * Sets up two eye components that are imported on demand, and a placeholder of the same size.
 * Their conditions are evaluated when the module loads and exclude each other through
 * `isR18UiOn()`.
 */
import { isR18UiOn } from '../../shell/device/useR18Ui';
import { createLazyFaceHook } from './createLazyFaceHook';
import { currentMascotPack } from './looks/packStore';

/** Reserves the space of a face that is still loading. */
export const FacePlaceholder = ({ size }: { size: number }) => (
  <span className="r18-mascot__ground" style={{ width: size, height: size }} />
);

export const useLumiEye = createLazyFaceHook(
  async () => (await import('../eye/LumiEye')).LumiEye,
  isR18UiOn() && currentMascotPack() === 'lumi',
);

export const useBotEye = createLazyFaceHook(
  async () => (await import('./BotEye')).BotEye,
  !isR18UiOn(),
);
