import { hashSeed } from './random';

export interface EyeFamily {
  id: EyeFamilyId;
  /** The text key of the display name. */
  name: string;
  /** The light, middle and dark tone of the metal. */
  hi: string;
  mid: string;
  lo: string;
  /** The halo around the dark centre. */
  glow: string;
  light: string;
  /** The small light that orbits the eye while the bot waits for another bot. */
  guest: string;
}

export type EyeFamilyId =
  'gold' | 'champagne' | 'platinum' | 'ice' | 'violet' | 'emerald' | 'ember' | 'rose';

export const eyeFamilies: Readonly<Record<EyeFamilyId, EyeFamily>> = {
  gold: {
    id: 'gold',
    name: 'Латунь',
    hi: '#F3DCA8',
    mid: '#C9A96E',
    lo: '#5A4628',
    glow: '#E8B860',
    light: '#ECE7DD',
    guest: '#BFE3FF',
  },
  champagne: {
    id: 'champagne',
    name: 'Шампань',
    hi: '#F7EAD0',
    mid: '#D3BC93',
    lo: '#62543D',
    glow: '#F0D9A8',
    light: '#FFF8EC',
    guest: '#BFD3FF',
  },
  platinum: {
    id: 'platinum',
    name: 'Платина',
    hi: '#F1F3F6',
    mid: '#A7AEB9',
    lo: '#3F444C',
    glow: '#C9D6EE',
    light: '#F6F8FF',
    guest: '#F0D29A',
  },
  ice: {
    id: 'ice',
    name: 'Лёд',
    hi: '#DDEDF8',
    mid: '#86A8C4',
    lo: '#26394B',
    glow: '#6FB7F2',
    light: '#E2F3FF',
    guest: '#F3D9A0',
  },
  violet: {
    id: 'violet',
    name: 'Аметист',
    hi: '#E6DFF8',
    mid: '#9A8CC6',
    lo: '#30284A',
    glow: '#9C7DF0',
    light: '#F0EAFF',
    guest: '#9FE6C8',
  },
  emerald: {
    id: 'emerald',
    name: 'Изумруд',
    hi: '#D9F0E3',
    mid: '#7DB59A',
    lo: '#1F3C2F',
    glow: '#36C08A',
    light: '#E6FFF3',
    guest: '#F3C9A0',
  },
  ember: {
    id: 'ember',
    name: 'Медь',
    hi: '#F6CFA8',
    mid: '#C27E4C',
    lo: '#4A2817',
    glow: '#F08A3C',
    light: '#FFEBD8',
    guest: '#B8DBFF',
  },
  rose: {
    id: 'rose',
    name: 'Розовое золото',
    hi: '#F6D5D8',
    mid: '#C88C96',
    lo: '#4E2830',
    glow: '#E8708E',
    light: '#FFE9EE',
    guest: '#BFE3FF',
  },
};

/** Eyes are generated from positions in this list, so its order must not change. */
export const eyeFamilyOrder = Object.keys(eyeFamilies) as EyeFamilyId[];

export const isEyeFamilyId = (id: unknown): id is EyeFamilyId =>
  typeof id === 'string' && Object.hasOwn(eyeFamilies, id);

const familiesByColor = new Map<string, EyeFamilyId>([
  ['yellow', 'gold'],
  ['chrome', 'platinum'],
  ['cyan', 'ice'],
  ['blue', 'ice'],
  ['purple', 'violet'],
  ['green', 'emerald'],
  ['teal', 'emerald'],
  ['orange', 'ember'],
  ['coral', 'ember'],
  ['red', 'rose'],
  ['pink', 'rose'],
]);

export const botColorToFamily = (color: string | undefined): EyeFamilyId | null =>
  familiesByColor.get(color ?? '') ?? null;

const brandSeeds = ['lumi', 'tolva'];

/** Returns true if the seed is a name of the product itself. Its eye is always gold. */
export const isBrandSeed = (seed: string) => brandSeeds.includes(seed.trim().toLowerCase());

export const familyAt = (position: number) =>
  eyeFamilyOrder[position % eyeFamilyOrder.length] as EyeFamilyId;

export const familyForSeed = (seed: string): EyeFamilyId =>
  isBrandSeed(seed) ? 'gold' : familyAt(hashSeed(`${seed}:hue`));
