import { brandLion, type MascotColor, type PackId, roleForFace } from './looks/catalogue';
import type { MascotCustom } from './looks/defaultLook';

/** An avatar that is a picture, with what its root element says about it. */
export interface AvatarPicture {
  src: string;
  className: string;
  marks: Record<`data-${string}`, string>;
  ring: string;
}

export const lionPicture = (id: string) => `/avatars/lions/${id}.svg`;
export const portraitPicture = (role: string) => `/avatars/portraits/${role}.svg`;

function customPicture(custom: MascotCustom, { hex }: MascotColor): AvatarPicture {
  const base = `r18-mascot--custom r18-custom--${custom.kind}`;
  const marks = { 'data-r18-custom': custom.kind };
  switch (custom.kind) {
    case 'lion': {
      const { id, ring } = brandLion(custom.id);
      return {
        src: lionPicture(id),
        className: base,
        marks: { ...marks, 'data-r19-lion': id },
        ring,
      };
    }
    case 'photo':
      return {
        src: custom.src,
        className: `${base} r18-photo--${custom.style}`,
        marks,
        ring: hex,
      };
    case 'svg':
      // As a picture it can neither run nor load anything, whatever it holds.
      return {
        src: `data:image/svg+xml;charset=utf-8,${encodeURIComponent(custom.svg)}`,
        className: base,
        marks,
        ring: hex,
      };
  }
}

/** The picture that an avatar shows, or null when its face is drawn. */
export function avatarPicture(
  custom: MascotCustom | undefined,
  pack: PackId,
  face: string,
  color: MascotColor,
): AvatarPicture | null {
  if (custom) return customPicture(custom, color);
  if (pack !== 'portraits') return null;
  const role = roleForFace(face);
  return {
    src: portraitPicture(role),
    className: 'r18-mascot--portrait',
    marks: { 'data-r18-role': role },
    ring: color.hex,
  };
}
