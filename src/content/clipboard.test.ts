// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { writeClipboardText } from './clipboard';

it('copies through a text field if the clipboard is blocked, and removes the field', async () => {
  const writeText = vi.fn().mockRejectedValue(new Error('not allowed'));
  vi.stubGlobal('navigator', { clipboard: { writeText } });
  let copied = '';
  // The value is read during the call, because the field is already gone when `writeClipboardText`
  // resolves.
  document.execCommand = () => {
    copied = (document.activeElement as HTMLTextAreaElement).value;
    return true;
  };
  expect(await writeClipboardText('a\nb')).toBe(true);
  expect(copied).toBe('a\nb');
  expect(document.querySelector('textarea')).toBeNull();

  // An exception in the fallback has to become `false` instead of a rejected promise.
  document.execCommand = () => {
    throw new Error('not allowed');
  };
  expect(await writeClipboardText('a')).toBe(false);
});
