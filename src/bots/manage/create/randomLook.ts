/*
 * Picks a random face, or the id of a random colour, out of the mascot catalogue.
 */
import { mascotColors, mascotFaces } from '../../avatar/looks/catalogue';

const pickRandom = <Item>(items: readonly Item[]) =>
  items[Math.floor(Math.random() * items.length)] as Item;

export const pickRandomFace = () => pickRandom(mascotFaces);
export const pickRandomColor = () => pickRandom(mascotColors).id;
