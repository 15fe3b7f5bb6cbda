import { type FaceId, mascotFaces, mascotRoles, type PackId, roleForFace } from './catalogue';

export const isRolePack = (pack: PackId) => pack === 'portraits' || pack === 'marks';

/** The faces that a pack offers: one for each role, or all. */
export const packFaces = (pack: PackId): readonly FaceId[] =>
  isRolePack(pack) ? mascotFaces.slice(0, mascotRoles.length) : mascotFaces;

/** The text that names a face as the pack shows it. */
export function faceLabel(face: FaceId, pack: PackId): string {
  if (pack === 'portraits') return `avatar.portrait.${roleForFace(face)}`;
  if (pack === 'marks') return `avatar.role.${roleForFace(face)}`;
  return `avatar.face.${face}`;
}
