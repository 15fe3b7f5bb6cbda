import { hashText } from '../../../engine/hashText';
import {
  type ColorId,
  type FaceId,
  type LionId,
  mascotColors,
  mascotFaces,
  type PhotoStyle,
} from './catalogue';

/** A custom avatar that replaces the drawn face. */
export type MascotCustom =
  | { kind: 'lion'; id: LionId }
  | { kind: 'photo'; src: string; style: PhotoStyle }
  | { kind: 'svg'; svg: string };

/** The look of a bot. It is stored only on this device. */
export interface MascotLook {
  face: FaceId;
  color: ColorId;
  custom?: MascotCustom;
}

const botColorToMascotColor = new Map<string, ColorId>([
  ['yellow', 'yellow'],
  ['chrome', 'gray'],
  ['cyan', 'teal'],
  ['blue', 'blue'],
  ['purple', 'purple'],
  ['green', 'green'],
  ['teal', 'teal'],
  ['orange', 'orange'],
  ['coral', 'orange'],
  ['red', 'red'],
  ['pink', 'pink'],
  ['brown', 'brown'],
  ['white', 'white'],
  ['gray', 'gray'],
]);

/**
 * Returns the look of a bot for which the user has not chosen one. The same seed always gives the
 * same look.
 */
export function defaultMascotLook(seed: string, botColor?: string): MascotLook {
  const hash = hashText(seed || 'tolva');
  const seedColor = mascotColors[(hash >>> 5) % mascotColors.length]?.id ?? 'white';
  return {
    face: mascotFaces[hash % mascotFaces.length] ?? 'cat',
    color: botColorToMascotColor.get(botColor ?? '') ?? seedColor,
  };
}
