/*
 * Checks that previews become one line without Markdown marks or files, and that the limit is
 * exact.
 */
import { expect, it } from 'vitest';
import { messagePreviewText } from './messagePreviewText';

// 141 characters become 139 and an ellipsis, 140 in all; exactly 140 stay whole.
it.each([
  ['two\n\n  lines', 'two lines'],
  ['**Rua do Sol** is [near](https://a.example)', 'Rua do Sol is near'],
  ['Look\n\n<attached-file path="files/1" name="a.txt" />', 'Look'],
  ['⟦📎 a.txt⟧', ''],
  ['x'.repeat(141), `${'x'.repeat(139)}…`],
  ['x'.repeat(140), 'x'.repeat(140)],
])('makes a short plain-text preview of %j', (text, preview) => {
  expect(messagePreviewText(text)).toBe(preview);
});
