export { ChatMascot } from './avatar/ChatMascot';
export { useBotLook } from './avatar/looks/lookStore';
export { MascotAvatar } from './avatar/MascotAvatar';
export { LumiEye, type LumiEyeProps } from './eye/LumiEye';
export {
  botColorToFamily,
  type EyeFamily,
  type EyeFamilyId,
  eyeFamilies,
  eyeFamilyOrder,
  isEyeFamilyId,
} from './eye/model/eyeFamilies';
export { hashSeed, seededRandom } from './eye/model/random';
export type { EyeState } from './eye/model/types';
