let cachedResult: boolean | undefined;

function rendersColour(): boolean {
  const canvas = document.createElement('canvas').getContext('2d', { willReadFrequently: true });
  if (!canvas) return false;
  canvas.font = '16px sans-serif';
  canvas.fillText('👍', 0, 16);
  const { data } = canvas.getImageData(0, 0, 20, 20);
  return data.some((red, at) => at % 4 === 0 && red !== data[at + 2]);
}

/** Whether this device has an emoji font. Without one, emoji appear as empty boxes. */
export function supportsEmoji(): boolean {
  cachedResult ??= rendersColour();
  return cachedResult;
}
