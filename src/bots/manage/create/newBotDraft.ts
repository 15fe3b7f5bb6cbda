import { whenPersonLeaves } from '../../../engine/pageEvents';
import { createStore } from '../../../engine/store';
import { mascotColors, mascotFaces } from '../../avatar/looks/catalogue';
import type { MascotLook } from '../../avatar/looks/defaultLook';

const pickAny = <Item>(items: readonly Item[]) =>
  items[Math.floor(Math.random() * items.length)] as Item;

export const anyFace = () => pickAny(mascotFaces);
export const anyColor = () => pickAny(mascotColors).id;

interface NewBotDraft {
  name: string;
  role: string;
  description: string;
  presetId: string;
  look: MascotLook;
}

const emptyDraft = (): NewBotDraft => ({
  name: '',
  role: '',
  description: '',
  presetId: '',
  look: { face: anyFace(), color: 'orange' },
});

/** A bot that is not made yet outlasts its window, and goes along from one form to the other. */
export const newBotDraft = createStore(emptyDraft());

export const dropNewBotDraft = (): void => newBotDraft.set(emptyDraft());
whenPersonLeaves(dropNewBotDraft);
