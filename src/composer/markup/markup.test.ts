// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { createComposerState } from '../composerState';
import type { Attachments, PendingAttachment } from '../types';
import { attachMarkedImage } from './attachMarkedImage';
import { getCanvasSize, nextScale } from './encodeImage';
import { isMarkableImage } from './isMarkableImage';
import { markedImageName } from './markedImageName';
import { drawShape, getStrokeScale, type Shape } from './shapes';

// The last row has neither a type nor an image extension, so both ways of deciding refuse it. The
// SVG row is refused by its type before its name is looked at.
it.each([
  ['photo.JPG', '', true],
  ['photo', 'IMAGE/WebP', true],
  ['photo.png', 'image/avif', false],
  ['drawing.svg', 'image/svg+xml', false],
  ['notes.txt', '', false],
])('decides whether %s of type "%s" can be drawn on', (name, type, expected) => {
  expect(isMarkableImage({ name, type })).toBe(expected);
});

// The empty name falls back to 'image' before the suffix is added, so the copy never starts with a
// bare '-marked'.
it.each([
  ['photo.jpeg', 'photo-marked.png'],
  ['photo-Marked.png', 'photo-marked.png'],
  ['v1.2 final', 'v1.2 final-marked.png'],
  ['', 'image-marked.png'],
])('names the marked copy of "%s"', (name, expected) => {
  expect(markedImageName(name)).toBe(expected);
});

// At 600 pixels the ratio 600 / 900 is raised to 1, which gives the base sizes 6 and 18. At 1800
// pixels the scale is 2, so both double.
it.each([
  [600, 6, 18],
  [1800, 12, 36],
])('scales the strokes to a picture %i pixels wide', (width, marker, head) => {
  const lines: number[][] = [];
  const surface = {
    save: vi.fn(),
    restore: vi.fn(),
    stroke: vi.fn(),
    fill: vi.fn(),
    // Each path gets its own list, so the last list belongs to the arrow head, which is drawn
    // after the shaft.
    beginPath: () => lines.push([]),
    // Recording x alone is enough, because the arrow below is horizontal and its length lies along
    // x.
    lineTo: (x: number) => lines.at(-1)?.push(x),
    lineWidth: 0,
  };
  const draw = (tool: Shape['tool']) => {
    const points = [
      { x: 0, y: 5 },
      { x: 100, y: 5 },
    ];
    const context = surface as unknown as CanvasRenderingContext2D;
    drawShape(context, { tool, color: '#ff3b30', points }, getStrokeScale(width));
  };
  draw('marker');
  expect(surface.lineWidth).toBe(marker);
  draw('arrow');
  const [tip = 0, corner = 0] = lines.at(-1) ?? [];
  // The head path starts at the tip, x = 100, and goes on to a corner. That corner lies the head
  // length times cos(0.45) behind the tip.
  expect(tip - corner).toBeCloseTo(head * Math.cos(0.45));
});

it('limits the canvas size, and scales a picture down to the upload limit', () => {
  const photo = { width: 4032, height: 3024 };
  expect(getCanvasSize(photo)).toEqual(photo);
  // This picture has about 48.8 million pixels, so it is scaled by about 0.587 to 4729 by 3547.
  // Rounding down keeps it under the limit but shifts the ratio slightly, hence the tolerance.
  const { width, height } = getCanvasSize({ width: 8064, height: 6048 });
  expect(width * height).toBeLessThanOrEqual(4096 * 4096);
  expect(width / height).toBeCloseTo(4 / 3, 2);
  expect(nextScale(40, 10)).toBeCloseTo(0.475);
  expect(nextScale(10.1, 10)).toBe(0.9);
});

// A copy with the status 'local' is still in the list, so it replaces the original just as an
// uploaded one does.
it.each([
  ['succeeds', 'ready', ['copy']],
  ['waits for the connection', 'local', ['copy']],
  ['is rejected', null, ['original']],
] as const)(
  'keeps either the original or the marked copy when the upload of the copy %s',
  async (_, outcome, left) => {
    const composer = createComposerState();
    const chosen = (uploadId: string, file: File): PendingAttachment => ({
      uploadId,
      file,
      status: 'uploading',
    });
    const original = chosen('original', new File([], 'a.png'));
    const drawn = new File([], 'a-marked.png');
    const copy = chosen('copy', drawn);
    composer.set({ files: { t: [original] } });
    const attachments = {
      async attach() {
        // The list and the flag change in one step before attach() resolves, so the code under
        // test first sees the copy while it is still uploading.
        composer.set({ isUploading: true, files: { t: [original, copy] } });
        return true;
      },
      remove: (threadId: string, uploadId: string) =>
        composer.set(({ files }) => ({
          files: { [threadId]: (files[threadId] ?? []).filter((one) => one.uploadId !== uploadId) },
        })),
    } as unknown as Attachments;

    const target = { threadId: 't', uploadId: 'original', file: original.file };
    await attachMarkedImage({ composer, attachments }, target, drawn);
    expect(composer.get().files.t).toHaveLength(2);
    if (outcome) composer.set({ files: { t: [original, { ...copy, status: outcome }] } });
    else attachments.remove('t', 'copy');
    // The outcome is put in the list before the flag is cleared. The final check therefore sees
    // the state after both changes.
    composer.set({ isUploading: false });
    expect(composer.get().files.t?.map(({ uploadId }) => uploadId)).toEqual(left);
  },
);
