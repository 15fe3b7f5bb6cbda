import { type LivingEye, useEyeLife } from './useEyeLife';

/** Draws nothing: it moves the eye that is drawn. */
export function EyeLife(eye: LivingEye) {
  useEyeLife(eye);
  return null;
}
