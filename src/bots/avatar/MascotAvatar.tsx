import { type CSSProperties, memo, useMemo } from 'react';
import { LumiEye } from '../eye/LumiEye';
import { avatarPicture } from './avatarPicture';
import type { AvatarState } from './drawn/types';
import { useDrawnFace } from './drawn/useDrawnFace';
import { faceIndex, mascotColor, type PackId, roleForFace } from './looks/catalogue';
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

type FaceProps = { pack: PackId; face: string; color: string; size: number; state: AvatarState };

function DrawnPicture(props: FaceProps) {
  const DrawnFace = useDrawnFace();
  return DrawnFace ? <DrawnFace {...props} /> : <span className="r18-mascot__ground" />;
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
        <LumiEye
          seed={`r18-${face}`}
          family={color.family}
          variant={faceIndex(face)}
          size={size}
          state={state}
        />
      ) : (
        <DrawnPicture pack={pack} face={face} color={color.hex} size={size} state={state} />
      )}
      {state === 'approval' && !isEye && <span className="r18-mascot-badge">!</span>}
    </span>
  );
});
