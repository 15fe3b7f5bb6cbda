import { type CSSProperties, memo, useMemo } from 'react';
import { avatarPicture } from './avatarPicture';
import { DrawnFace } from './drawn/DrawnFace';
import type { AvatarState } from './drawn/types';
import { FaceGround, useLumiEye } from './laterEyes';
import {
  faceIndex,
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
  /** The pack of this device unless given. */
  packId?: PackId | undefined;
  size?: number | undefined;
  state?: AvatarState | undefined;
  title?: string | undefined;
  className?: string | undefined;
  /** Marks it as selected. */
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

function EyePicture({ face, color, ...eye }: EyePictureProps) {
  const LumiEye = useLumiEye();
  if (!LumiEye) return <FaceGround size={eye.size} />;
  return <LumiEye seed={`r18-${face}`} family={color.family} variant={faceIndex(face)} {...eye} />;
}

/** Draws one look: a custom picture if there is one, else the face as the pack draws it. */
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
  const devicePack = useMascotPack();
  const pack = packId ?? devicePack;
  const color = mascotColor(colorId);
  const picture = useMemo(
    () => avatarPicture(custom, pack, face, color),
    [custom, pack, face, color],
  );
  const isEye = !picture && pack === 'lumi';
  const classes = [
    'r18-mascot',
    `r18-pack-${pack}`,
    ring && 'is-ring',
    picture?.className,
    className,
  ];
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
      {...picture?.marks}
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
