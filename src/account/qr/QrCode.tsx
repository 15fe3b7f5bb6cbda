import encodeQr from 'qr';

const QUIET_ZONE = 2;

interface QrCodeProps {
  text: string;
  /** The label for screen readers, also shown as a tooltip. */
  title: string;
  /** The width and height in pixels. */
  size: number;
  /**
   * The color of the dark squares. The background stays white in every theme, because QR readers
   * need the contrast.
   */
  color?: string;
}

/** Returns one SVG path with all dark squares. */
const buildSquaresPath = (rows: boolean[][]): string =>
  rows.flatMap((row, y) => row.map((isDark, x) => (isDark ? `M${x} ${y}h1v1h-1z` : ''))).join('');

export function QrCode({ text, title, size, color = '#0B0B0D' }: QrCodeProps) {
  const rows = encodeQr(text, 'raw', { ecc: 'medium', border: QUIET_ZONE });
  return (
    <svg
      role="img"
      aria-label={title}
      width={size}
      height={size}
      viewBox={`0 0 ${rows.length} ${rows.length}`}
      shapeRendering="crispEdges"
    >
      <title>{title}</title>
      <path fill="#FFFFFF" d={`M0 0h${rows.length}v${rows.length}H0z`} />
      <path fill={color} d={buildSquaresPath(rows)} />
    </svg>
  );
}
