export type Color = [red: number, green: number, blue: number];

/** Returns the channels of a colour such as #c9a96e, from 0 to 255. */
export function parseHexColor(hex: string): Color {
  const value = Number.parseInt(hex.slice(1), 16);
  return [value >> 16, (value >> 8) & 255, value & 255];
}
