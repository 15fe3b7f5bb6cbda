/*
 * Checks what the share buttons do when the browser refuses to share or to copy. Each test
 * replaces the global navigator before rendering, because the component looks for native sharing
 * on its first render.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { I18nProvider } from '../i18n/I18nProvider';
import { ShareActions } from './ShareActions';

const show = (node: React.ReactNode) => render(<I18nProvider>{node}</I18nProvider>);

// AbortError means that the user closed the share sheet, so nothing is copied. Another failure,
// such as NotAllowedError, falls back to copying the link once.
it.each([
  ['AbortError', 0],
  ['NotAllowedError', 1],
])('after the share sheet fails with %s, copies the link %i times', async (name, times) => {
  const writeText = vi.fn(async () => {});
  const share = async () => {
    throw new DOMException('no', name);
  };
  vi.stubGlobal('navigator', { clipboard: { writeText }, share, userAgent: '' });
  show(<ShareActions url="https://tolva.example/i/abcd" />);
  await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Share…' })));
  expect(writeText).toHaveBeenCalledTimes(times);
});

it('shows the selected link for manual copying when the clipboard is blocked', async () => {
  const link = 'https://tolva.example/i/abcd';
  const writeText = vi.fn().mockRejectedValue(new Error('not allowed'));
  vi.stubGlobal('navigator', { clipboard: { writeText }, userAgent: '' });
  // The link field appears only in the compact layout, and only after a copy has failed.
  show(<ShareActions compact url={link} />);
  await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Copy' })));
  const field = screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Link' });
  expect(document.activeElement).toBe(field);
  // The selection must run from 0 to the length of the link, so that the user can copy it at once.
  expect([field.value, field.selectionStart, field.selectionEnd]).toEqual([link, 0, link.length]);
});
