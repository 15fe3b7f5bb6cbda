// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { CanvasArtifact } from '../artifacts';
import { createRollbackNote, readCanvasPin, writeCanvasPin } from './rollback';

const artifact: CanvasArtifact = { id: 'svg-1', kind: 'svg', code: '<svg/>', version: 2, total: 5 };

test('builds a note for the bot with the version to continue from', () => {
  // The note line replaces the first line of the edit prompt, and the code fence after it stays as
  // it was.
  expect(createRollbackNote(artifact, 'en')).toBe(
    '↩︎ Rolling Canvas back to v2 — further edits start from this version.\n```svg\n<svg/>\n```\n\n',
  );
  expect(createRollbackNote(artifact, 'ru')).toMatch(/^↩︎ Откатываемся к Canvas v2 — .*\n```svg\n/);
});

test('keeps one pinned version for each thread and kind', () => {
  // The text is not valid JSON. Reading has to treat it as no pins, and the next write replaces
  // it.
  sessionStorage.setItem('tolva.canvas.pin.seq77', 'broken');
  expect(readCanvasPin('t', 'svg')).toBeUndefined();
  writeCanvasPin('t', 'svg', 'svg-1');
  writeCanvasPin('t', 'html', 'html-1');
  writeCanvasPin('t', 'svg', 'svg-2');
  expect([readCanvasPin('t', 'svg'), readCanvasPin('t', 'html')]).toEqual(['svg-2', 'html-1']);
  writeCanvasPin('t', 'svg', undefined);
  expect(readCanvasPin('t', 'svg')).toBeUndefined();
  // Pins of one thread share a single stored object, so removing the `svg` pin must leave the
  // `html` one in place.
  expect(sessionStorage.getItem('tolva.canvas.pin.seq77')).toBe('{"t:html":"html-1"}');
});
