export type Color = [red: number, green: number, blue: number];

/** The channels of a colour that is written as #rrggbb, from 0 to 255. */
export function readColor(hex: string): Color {
  const value = Number.parseInt(hex.slice(1), 16);
  return [value >> 16, (value >> 8) & 255, value & 255];
}
