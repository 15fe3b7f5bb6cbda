let isKnown: boolean | undefined;

function findColour(): boolean {
  const canvas = document.createElement('canvas').getContext('2d', { willReadFrequently: true });
  if (!canvas) return false;
  canvas.font = '16px sans-serif';
  canvas.fillText('👍', 0, 16);
  const { data } = canvas.getImageData(0, 0, 20, 20);
  return data.some((red, at) => at % 4 === 0 && red !== data[at + 2]);
}

/** Whether this device has a font for emoji: without one they are empty boxes. */
export function drawsEmoji(): boolean {
  isKnown ??= findColour();
  return isKnown;
}
