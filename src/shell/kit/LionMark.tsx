import './LionMark.css';

interface LionMarkProps {
  /** Pixels, or a CSS length such as "100%". */
  size?: number | string;
  /** The lion alone, or on a tile that follows the theme. */
  variant?: 'tile' | 'bare';
  title?: string;
  className?: string;
}

function Picture({ src, className }: { src: string; className?: string }) {
  return <img className={className} src={src} alt="" draggable={false} decoding="async" />;
}

/** The lion logo of the product. */
export function LionMark({ size = 32, variant = 'tile', title, className = '' }: LionMarkProps) {
  return (
    <span
      className={`tolva-lion-mark tolva-lion-mark--${variant} ${className}`.trim()}
      style={{ width: size, height: size }}
      data-brand-mark="lion"
      {...(title ? { role: 'img', 'aria-label': title } : { 'aria-hidden': true })}
    >
      {variant === 'bare' ? (
        <Picture src="/avatars/brand/lion-mark.svg" />
      ) : (
        <>
          <Picture className="tolva-lion-mark__dark" src="/avatars/brand/lion-tile.svg" />
          <Picture className="tolva-lion-mark__light" src="/avatars/lions/lion-gold-master.svg" />
        </>
      )}
    </span>
  );
}
