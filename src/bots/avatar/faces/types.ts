/*
 * Defines the input shared by the face components, with the palette already derived from the bot's
 * colour.
 */
import type { FaceId } from '../looks/catalogue';
import type { FacePalette } from './palette';

export type AvatarState = 'idle' | 'working' | 'done' | 'approval';

export interface FaceProps {
  face: FaceId;
  palette: FacePalette;
  state: AvatarState;
}
