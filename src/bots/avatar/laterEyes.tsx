import { isR18UiOn } from '../../shell/device/useR18Ui';
import { laterFace } from './laterFace';
import { currentMascotPack } from './looks/packStore';

/** Holds the place of a face that is still on its way. */
export const FaceGround = ({ size }: { size: number }) => (
  <span className="r18-mascot__ground" style={{ width: size, height: size }} />
);

export const useLumiEye = laterFace(
  async () => (await import('../eye/LumiEye')).LumiEye,
  isR18UiOn() && currentMascotPack() === 'lumi',
);

export const useBotEye = laterFace(async () => (await import('./BotEye')).BotEye, !isR18UiOn());
