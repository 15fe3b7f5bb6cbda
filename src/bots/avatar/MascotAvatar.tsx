/*
 * Turns a look into one fixed-size element with an image, an eye or a drawn face inside. A picture
 * is tried first, from the custom look or the portrait pack. Without one, the 'lumi' pack gives an
 * eye and the other packs give a drawn face. The root element carries the look and state as data
 * attributes, whichever kind is inside.
 */
import { type CSSProperties, memo, useMemo } from 'react';
import { getAvatarPicture } from './avatarPicture';
import { DrawnFace } from './faces/DrawnFace';
import type { AvatarState } from './faces/types';
import { FacePlaceholder, useLumiEye } from './lazyEyes';
import {
  getFaceIndex,
  type MascotColor,
  mascotColor,
  type PackId,
  roleForFace,
} from './looks/catalogue';
import type { MascotCustom } from './looks/defaultLook';
import { useMascotPack } from './looks/packStore';
import './MascotAvatar.css';

export interface MascotAvatarProps {
  face: string;
  color: string;
  /** Defaults to the style chosen on this device. */
  packId?: PackId | undefined;
  size?: number | undefined;
  state?: AvatarState | undefined;
  title?: string | undefined;
  className?: string | undefined;
  /** Marks the avatar as selected. */
  ring?: boolean | undefined;
  testId?: string | undefined;
  custom?: MascotCustom | undefined;
}

interface EyePictureProps {
  face: string;
  color: MascotColor;
  size: number;
  state: AvatarState;
}

/**
 * Until the eye component has loaded, a placeholder of the same size stands in. The seed depends
 * on the face and not on the bot, so two bots with the same face and colour get the same eye.
 */
function EyePicture({ face, color, ...eye }: EyePictureProps) {
  const LumiEye = useLumiEye();
  if (!LumiEye) return <FacePlaceholder size={eye.size} />;
  return (
    <LumiEye seed={`r18-${face}`} family={color.family} variant={getFaceIndex(face)} {...eye} />
  );
}

/**
 * Renders a look: its custom picture if there is one, otherwise its face in the style of the
 * pack.
 */
export const MascotAvatar = memo(function MascotAvatar({
  face,
  color: colorId,
  packId,
  size = 44,
  state = 'idle',
  title,
  className,
  ring = false,
  testId,
  custom,
}: MascotAvatarProps) {
  // The hook runs even when a pack is passed in, because React needs the same hooks on each
  // render.
  const devicePack = useMascotPack();
  const pack = packId ?? devicePack;
  const color = mascotColor(colorId);
  // For an SVG look this encodes the whole markup into a data URL, so it is repeated only when an
  // input changes.
  const picture = useMemo(
    () => getAvatarPicture(custom, pack, face, color),
    [custom, pack, face, color],
  );
  // A custom picture wins over the 'lumi' pack, so such an avatar is not an eye and can show the
  // approval badge.
  const isEye = !picture && pack === 'lumi';
  const classes = [
    'r18-mascot',
    `r18-pack-${pack}`,
    ring && 'is-ring',
    picture?.className,
    className,
  ];
  // With a title the element is an image with a label; without one, or with an empty one, it is
  // hidden from screen readers. The picture's own attributes are spread last. That is how
  // portraits get their role, which is set directly only for 'marks'. The ring colour comes from
  // the picture if there is one, as with a lion, and otherwise from the look's colour.
  return (
    <span
      className={classes.filter(Boolean).join(' ')}
      style={
        { width: size, height: size, '--r18-ring': picture?.ring ?? color.hex } as CSSProperties
      }
      {...(title ? { role: 'img', 'aria-label': title } : { 'aria-hidden': true })}
      data-r18-mascot={face}
      data-r18-color={colorId}
      data-r18-pack={pack}
      data-r18-role={!picture && pack === 'marks' ? roleForFace(face) : undefined}
      data-state={state}
      data-testid={testId}
      {...picture?.dataAttributes}
    >
      {picture ? (
        <img
          src={picture.src}
          alt=""
          width={size}
          height={size}
          draggable={false}
          decoding="async"
          loading={custom ? undefined : 'lazy'}
        />
      ) : isEye ? (
        <EyePicture face={face} color={color} size={size} state={state} />
      ) : (
        <DrawnFace pack={pack} face={face} color={color.hex} size={size} state={state} />
      )}
      {state === 'approval' && !isEye && <span className="r18-mascot-badge">!</span>}
    </span>
  );
});
