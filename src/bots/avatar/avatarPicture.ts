import { brandLion, type MascotColor, type PackId, roleForFace } from './looks/catalogue';
import type { MascotCustom } from './looks/defaultLook';

/** An avatar that is an image file, with the attributes of its root element. */
export interface AvatarPicture {
  src: string;
  className: string;
  dataAttributes: Record<`data-${string}`, string>;
  ring: string;
}

export const getLionUrl = (id: string) => `/avatars/lions/${id}.svg`;
export const getPortraitUrl = (role: string) => `/avatars/portraits/${role}.svg`;

function getCustomPicture(custom: MascotCustom, { hex }: MascotColor): AvatarPicture {
  const baseClass = `r18-mascot--custom r18-custom--${custom.kind}`;
  const dataAttributes = { 'data-r18-custom': custom.kind };
  switch (custom.kind) {
    case 'lion': {
      const { id, ring } = brandLion(custom.id);
      return {
        src: getLionUrl(id),
        className: baseClass,
        dataAttributes: { ...dataAttributes, 'data-r19-lion': id },
        ring,
      };
    }
    case 'photo':
      return {
        src: custom.src,
        className: `${baseClass} r18-photo--${custom.style}`,
        dataAttributes,
        ring: hex,
      };
    case 'svg':
      // An SVG in an `img` element cannot run scripts or load other files.
      return {
        src: `data:image/svg+xml;charset=utf-8,${encodeURIComponent(custom.svg)}`,
        className: baseClass,
        dataAttributes,
        ring: hex,
      };
  }
}

/** Returns null if the face is drawn instead. */
export function getAvatarPicture(
  custom: MascotCustom | undefined,
  pack: PackId,
  face: string,
  color: MascotColor,
): AvatarPicture | null {
  if (custom) return getCustomPicture(custom, color);
  if (pack !== 'portraits') return null;
  const role = roleForFace(face);
  return {
    src: getPortraitUrl(role),
    className: 'r18-mascot--portrait',
    dataAttributes: { 'data-r18-role': role },
    ring: color.hex,
  };
}
