import { useState } from 'react';
import './SharingAvatar.css';

interface SharingAvatarProps {
  name: string;
  src?: string | null;
  size?: number;
}

const isSafeImageUrl = (src: string) => /^(https:\/\/|\/|data:image\/)/.test(src);

/** Returns the same hue for the same name. */
function getHue(name: string): number {
  let hue = 7;
  for (const character of name) hue = (hue * 31 + character.charCodeAt(0)) % 360;
  return hue;
}

/** The picture of a person or a shared bot, or the first letter of the name if there is none. */
export function SharingAvatar({ name, src, size = 44 }: SharingAvatarProps) {
  const [failedSrc, setFailedSrc] = useState<string | null>(null);
  if (src && src !== failedSrc && isSafeImageUrl(src)) {
    const handleError = () => setFailedSrc(src);
    return (
      <img
        className="r19-avatar"
        src={src}
        alt=""
        width={size}
        height={size}
        onError={handleError}
      />
    );
  }
  const [letter = 'T'] = name.replace(/^@/, '').trim();
  const style = {
    width: size,
    height: size,
    fontSize: Math.round(size * 0.42),
    background: `hsl(${getHue(name)} 62% 52%)`,
  };
  return (
    <span className="r19-avatar" style={style} aria-hidden="true">
      {letter.toUpperCase()}
    </span>
  );
}
