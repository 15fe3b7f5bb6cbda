/*
 * Draws a random face or colour id from the mascot catalogue, with equal chances.
 */
import { mascotColors, mascotFaces } from '../../avatar/looks/catalogue';

const pickAny = <Item>(items: readonly Item[]) =>
  items[Math.floor(Math.random() * items.length)] as Item;

export const anyFace = () => pickAny(mascotFaces);
export const anyColor = () => pickAny(mascotColors).id;
