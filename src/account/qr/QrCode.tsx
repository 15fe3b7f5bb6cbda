import encodeQr from 'qr';

const QUIET_ZONE = 2;

interface QrCodeProps {
  text: string;
  /** Its name for screen readers, and its tooltip. */
  title: string;
  /** In pixels. */
  size: number;
  /** The dark squares; the rest is white in every theme, or readers give up. */
  color?: string;
}

/** One path for all dark squares, each a step to the right of its row. */
const drawSquares = (rows: boolean[][]): string =>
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
      <path fill={color} d={drawSquares(rows)} />
    </svg>
  );
}
