const TILE_PALETTE = [
  '#111827',
  '#2563EB',
  '#16A34A',
  '#DC2626',
  '#9333EA',
  '#EA580C',
  '#0891B2',
  '#DB2777',
  '#4F46E5',
  '#65A30D',
] as const;

/** Derives the colour from the id, so a service has the same colour everywhere. */
export function tileColour(id: string): string {
  let sum = 0;
  for (const character of id) sum = (Math.imul(sum, 31) + character.charCodeAt(0)) >>> 0;
  return TILE_PALETTE[sum % TILE_PALETTE.length] ?? TILE_PALETTE[0];
}
