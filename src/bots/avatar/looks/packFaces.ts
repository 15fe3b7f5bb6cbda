import { type FaceId, mascotFaces, mascotRoles, type PackId, roleForFace } from './catalogue';

export const isRolePack = (pack: PackId) => pack === 'portraits' || pack === 'marks';

/**
 * Returns the faces that are available in a drawing style. The role styles ("portraits" and
 * "marks") have one face per role.
 */
export const packFaces = (pack: PackId): readonly FaceId[] =>
  isRolePack(pack) ? mascotFaces.slice(0, mascotRoles.length) : mascotFaces;

/** Returns the text key of a face's name in this pack. */
export function faceLabel(face: FaceId, pack: PackId): string {
  if (pack === 'portraits') return `avatar.portrait.${roleForFace(face)}`;
  if (pack === 'marks') return `avatar.role.${roleForFace(face)}`;
  return `avatar.face.${face}`;
}
