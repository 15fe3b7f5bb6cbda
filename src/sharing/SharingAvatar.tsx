import { useState } from 'react';
import './SharingAvatar.css';

interface SharingAvatarProps {
  name: string;
  src?: string | null;
  size?: number;
}

const isSafePicture = (src: string) => /^(https:\/\/|\/|data:image\/)/.test(src);

/** Always the same colour for a name. */
function hueOf(name: string): number {
  let hue = 7;
  for (const character of name) hue = (hue * 31 + character.charCodeAt(0)) % 360;
  return hue;
}

/** The face of a person or of a shared bot; without a picture its first letter. */
export function SharingAvatar({ name, src, size = 44 }: SharingAvatarProps) {
  const [failed, setFailed] = useState<string | null>(null);
  if (src && src !== failed && isSafePicture(src)) {
    const fail = () => setFailed(src);
    return (
      <img className="r19-avatar" src={src} alt="" width={size} height={size} onError={fail} />
    );
  }
  const [letter = 'T'] = name.replace(/^@/, '').trim();
  const style = {
    width: size,
    height: size,
    fontSize: Math.round(size * 0.42),
    background: `hsl(${hueOf(name)} 62% 52%)`,
  };
  return (
    <span className="r19-avatar" style={style} aria-hidden="true">
      {letter.toUpperCase()}
    </span>
  );
}
