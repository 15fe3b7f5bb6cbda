/*
 * Tests both clipboard writers against a stubbed ClipboardItem and navigator. The fake item
 * records the promises it receives, so a test can see when writing began and what each format
 * resolves to.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { writeRichClipboardLazy, writeRichClipboardSeq59 } from './writeRichClipboard';

describe('writing to the clipboard', () => {
  const content = { html: '<b>a</b>', plain: 'a' };
  const written: Record<string, Promise<Blob>>[] = [];
  const offerRichItems = (write: () => Promise<void>) => {
    vi.stubGlobal(
      'ClipboardItem',
      class {
        constructor(parts: Record<string, Promise<Blob>>) {
          written.push(parts);
        }
      },
    );
    vi.stubGlobal('navigator', { clipboard: { write } });
  };
  // The list is shared by the tests, so it is emptied in place after each one.
  afterEach(() => written.splice(0));

  it('starts writing HTML and plain text before the content is ready', async () => {
    offerRichItems(async () => {
      await written[0]?.['text/html'];
    });
    const writePlain = vi.fn();
    // The Promise constructor runs its callback at once, so finish is the real resolver by the
    // time the call below returns.
    let finish = (_: typeof content) => {};
    const copied = writeRichClipboardLazy(
      () => new Promise((resolve) => (finish = resolve)),
      writePlain,
      'fallback',
    );
    // The item exists although its content is still pending.
    expect(written).toHaveLength(1);
    finish(content);
    expect(await copied).toBe(true);
    expect((await written[0]?.['text/plain'])?.type).toBe('text/plain');
    expect(writePlain).not.toHaveBeenCalled();
  });

  it('falls back to plain text when rich copying or the content fails', async () => {
    const writePlain = vi.fn(async () => false);
    expect(await writeRichClipboardSeq59(content, writePlain)).toBe(false);
    offerRichItems(() => Promise.reject(new Error('not allowed')));
    await writeRichClipboardSeq59(content, writePlain);
    await writeRichClipboardLazy(() => Promise.reject(new Error('offline')), writePlain, 'source');
    // The first two calls pass the content's own plain text; the third passes the fallback,
    // because its content was rejected.
    expect(writePlain.mock.calls).toEqual([['a'], ['a'], ['source']]);
  });
});
