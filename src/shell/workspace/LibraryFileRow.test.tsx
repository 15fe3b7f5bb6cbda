/*
 * Checks how the fields of a library file decide what its row does. The ids of the message and the
 * thread lead to a preview, and a file without them but with a URL becomes a link.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { inWorkspace } from '../screens/testing/inWorkspace';
import { restoreScreens } from '../screens/testing/restoreScreens';
import { fakeEngine } from '../stores/testing/fakes';
import { createFileMessage, LibraryFileRow } from './LibraryFileRow';

it('creates a message for a file only if its thread is known', () => {
  const file = { id: 'f', name: 'a.png', path: 'p/a.png', kind: 'image', messageId: 'm' } as const;
  // This file has a message id but no thread id, and one of them is not enough.
  expect(createFileMessage(file)).toBeNull();
  // The file has no modification time, so the second argument, 5, becomes the time of the message.
  expect(createFileMessage({ ...file, threadId: 't' }, 5)).toMatchObject({
    id: 'm',
    at: 5,
    attachments: [{ kind: 'image', path: 'p/a.png' }],
  });
});

it('previews a file on a click, and links to an external page', () => {
  const picture = { id: 'f', name: 'a.png', path: 'p/a.png', kind: 'image' } as const;
  const file = { ...picture, messageId: 'm', threadId: 't' };
  const onPreview = vi.fn(async () => {});
  const engine = fakeEngine().state;
  render(inWorkspace(<LibraryFileRow file={file} onPreview={onPreview} />, { engine }));
  // The pattern is tied to the start of the name only, as the row may add more text after it.
  fireEvent.click(screen.getByRole('button', { name: /^a\.png/ }));
  expect(onPreview).toHaveBeenCalledExactlyOnceWith(file);
  // Removes the first row, because the queries of screen search the whole document.
  cleanup();
  // Built from the picture without ids, so no message can be created and the URL takes effect.
  const page = { ...picture, url: 'https://a.b/' };
  render(inWorkspace(<LibraryFileRow file={page} onPreview={onPreview} />, { engine }));
  expect(screen.getByRole('link', { name: /^a\.png/ }).getAttribute('href')).toBe(page.url);
});

afterEach(() => {
  cleanup();
  restoreScreens();
});
