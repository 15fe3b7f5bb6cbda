import type { EyeFamilyId } from '../../eye/model/eyeFamilies';

/**
 * The faces, colours and styles of avatars. Their display names have the text keys
 * `avatar.<kind>.<id>`.
 */

/**
 * Do not reorder this list: default faces, roles and eye variants are calculated from its
 * indexes.
 */
export const mascotFaces = [
  'cat',
  'fox',
  'bear',
  'bunny',
  'panda',
  'frog',
  'owl',
  'pig',
  'mouse',
  'dog',
  'koala',
  'penguin',
  'lion',
] as const;
export type FaceId = (typeof mascotFaces)[number];

/** Each colour with the eye family that matches it. */
export const mascotColors = [
  { id: 'white', hex: '#F4F4F5', family: 'platinum' },
  { id: 'brown', hex: '#8E6745', family: 'ember' },
  { id: 'red', hex: '#E8444A', family: 'rose' },
  { id: 'orange', hex: '#F0732E', family: 'ember' },
  { id: 'amber', hex: '#F3A23A', family: 'gold' },
  { id: 'yellow', hex: '#F6D34A', family: 'gold' },
  { id: 'green', hex: '#52C97B', family: 'emerald' },
  { id: 'teal', hex: '#3FBFAE', family: 'emerald' },
  { id: 'blue', hex: '#3B82F6', family: 'ice' },
  { id: 'purple', hex: '#8B5CF6', family: 'violet' },
  { id: 'pink', hex: '#EC4899', family: 'rose' },
  { id: 'gray', hex: '#8A8A8F', family: 'platinum' },
] as const satisfies readonly { id: string; hex: string; family: EyeFamilyId }[];
export type MascotColor = (typeof mascotColors)[number];
export type ColorId = MascotColor['id'];

/** The drawing styles. The settings show the letter next to the name. */
export const mascotPacks = [
  { id: 'zoo', letter: 'A' },
  { id: 'blocks', letter: 'B' },
  { id: 'toys', letter: 'C' },
  { id: 'lumi', letter: 'D' },
  { id: 'portraits', letter: 'E' },
  { id: 'marks', letter: 'F' },
] as const;
export type PackId = (typeof mascotPacks)[number]['id'];

export const mascotRoles = [
  'ceo-strategist',
  'exec-advisor',
  'legal-counsel',
  'creative-architect',
  'finance-analyst',
  'travel-concierge',
  'tech-founder',
  'creative-director',
  'chief-of-staff',
  'board-investor',
  'researcher',
  'digital-twin',
] as const;
export type RoleId = (typeof mascotRoles)[number];

/** The lion avatars, each with its ring colour and the bot colour that is selected with it. */
export const brandLions = [
  { id: 'lion-gold-master', ring: '#E9C46A', color: 'amber' },
  { id: 'lion-gold', ring: '#D4AF37', color: 'amber' },
  { id: 'lion-obsidian', ring: '#B8922E', color: 'gray' },
  { id: 'lion-platinum', ring: '#A9B8C8', color: 'white' },
  { id: 'lion-rose', ring: '#D9A08B', color: 'pink' },
  { id: 'lion-emerald', ring: '#3F8F74', color: 'green' },
  { id: 'lion-cobalt', ring: '#3B5FA8', color: 'blue' },
] as const satisfies readonly { id: string; ring: string; color: ColorId }[];
export type BrandLion = (typeof brandLions)[number];
export type LionId = BrandLion['id'];

export const photoStyles = ['editorial', 'original', 'vibrant', 'duotone'] as const;
export type PhotoStyle = (typeof photoStyles)[number];

const findById = <T extends { id: string }>(
  list: readonly [T, ...T[]],
  id: string,
  defaultId: T['id'],
) => list.find((item) => item.id === id) ?? list.find((item) => item.id === defaultId) ?? list[0];

export const mascotFace = (id: string): FaceId => mascotFaces.find((face) => face === id) ?? 'cat';
export const mascotColor = (id: string): MascotColor =>
  findById<MascotColor>(mascotColors, id, 'orange');
export const brandLion = (id: string): BrandLion =>
  findById<BrandLion>(brandLions, id, 'lion-gold-master');

/** Returns 0 for an unknown face. */
export const getFaceIndex = (face: string) => Math.max(0, mascotFaces.indexOf(face as FaceId));

export const roleForFace = (face: string) =>
  mascotRoles[getFaceIndex(face) % mascotRoles.length] as RoleId;
