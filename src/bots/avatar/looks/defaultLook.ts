import { hashText } from '../../../engine/hashText';
import {
  type ColorId,
  type FaceId,
  type LionId,
  mascotColors,
  mascotFaces,
  type PhotoStyle,
} from './catalogue';

/** A picture that takes the place of the drawn face. */
export type MascotCustom =
  | { kind: 'lion'; id: LionId }
  | { kind: 'photo'; src: string; style: PhotoStyle }
  | { kind: 'svg'; svg: string };

/** How one bot looks. It is kept on the device only. */
export interface MascotLook {
  face: FaceId;
  color: ColorId;
  custom?: MascotCustom;
}

/** The engine's words for a bot's colour. */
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

/** The look of a bot for which nobody chose one: always the same for the same seed. */
export function defaultMascotLook(seed: string, botColor?: string): MascotLook {
  const hash = hashText(seed || 'tolva');
  const own = mascotColors[(hash >>> 5) % mascotColors.length]?.id ?? 'white';
  return {
    face: mascotFaces[hash % mascotFaces.length] ?? 'cat',
    color: botColorToMascotColor.get(botColor ?? '') ?? own,
  };
}
