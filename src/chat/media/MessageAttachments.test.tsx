/*
 * Renders the image grid and the attachment list with the same message and checks that they divide
 * the pictures between them, use only local addresses and handle pictures that cannot be
 * displayed. The components run inside a workspace with a fake engine state and a real client
 * object.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import type { ReactElement } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { EngineClient } from '../../engine/client/EngineClient';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import type { Message } from '../../engine/records/types';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { AttachmentGallery } from './AttachmentGallery';
import { MessageAttachments } from './MessageAttachments';

afterEach(cleanup);

const engine = Object.assign(fakeEngine().state, { api: new EngineClient() });
const show = (element: ReactElement) => render(inWorkspace(element, { engine }));

/**
 * The name differs from the path, so a check can tell a label from an address.
 */
const withPictures = (...paths: string[]): Message => ({
  id: 'm',
  role: 'bot',
  kind: 'text',
  text: '',
  at: 1,
  attachments: paths.map((path) => ({ kind: 'image', name: `Name of ${path}`, path })),
});

const twelve = Array.from({ length: 12 }, (_, index) => `files/p${index + 1}.png`);

it('shows eight of twelve pictures and steps through all of them', () => {
  // Listens on the window to detect keys that get past the open viewer.
  const below = vi.fn();
  window.addEventListener('keydown', below);
  const { container } = show(<AttachmentGallery message={withPictures(...twelve)} />);
  const thumbnails = screen.getAllByRole('button');
  expect(thumbnails).toHaveLength(8);
  expect(container.textContent).toBe('+4');

  // The thumbnail at index 7 is `p8`, the last one in the grid.
  fireEvent.click(thumbnails[7] as HTMLElement);
  const viewer = screen.getByRole('dialog', { name: 'Name of files/p8.png' });
  const press = (key: string) => fireEvent.keyDown(viewer, { key });
  // Five steps from `p8` go through `p9` to `p12` and wrap round to `p1`, so pictures without a
  // thumbnail are reached too.
  for (let count = 0; count < 5; count += 1) press('ArrowRight');
  expect(viewer.getAttribute('aria-label')).toBe('Name of files/p1.png');
  // One step back from the first picture wraps to the twelfth.
  press('ArrowLeft');
  expect(viewer.textContent).toContain('12 / 12');
  const link = screen.getByRole('link', { name: 'Download' });
  expect(link.getAttribute('href')).toBe('/api/attachments/p12.png');
  press('Escape');
  expect(screen.queryByRole('dialog')).toBeNull();
  // Covers the arrow keys as well as Escape, which all must stop at the viewer.
  expect(below).not.toHaveBeenCalled();

  fireEvent.click(thumbnails[0] as HTMLElement);
  fireEvent.mouseDown(screen.getByRole('toolbar'));
  // A press on the toolbar must leave the viewer open, or this lookup would throw. The press on
  // the dialog itself closes it.
  fireEvent.mouseDown(screen.getByRole('dialog'));
  expect(screen.queryByRole('dialog')).toBeNull();
  window.removeEventListener('keydown', below);
});

// The numbers are the expected thumbnails in the grid and rows in the list. They add up to the
// number of paths in each case, so no picture is lost or shown twice. A single picture stays in
// the list.
it.each([
  ['two pictures in the grid', ['a/one.png', 'a/two.jpg'], 2, 0],
  ['a single picture in the list', ['a/one.png'], 0, 1],
  [
    'a picture with a space in its name in the list',
    ['a/one.png', 'a/two.jpg', 'a/my plan.png'],
    2,
    1,
  ],
  ['HEIC photos in the list', ['a/one.HEIC', 'a/two.heic'], 0, 2],
])('shows attached pictures in the right place: %s', (_case, paths, inGrid, inList) => {
  stubFetch({});
  const message = withPictures(...paths);
  const { container } = show(
    <>
      <AttachmentGallery message={message} />
      <MessageAttachments message={message} threadId="t" skipImagesR12 />
    </>,
  );
  expect(container.querySelectorAll('.gallery-r12 > button')).toHaveLength(inGrid);
  expect(container.querySelectorAll('.message-attachment')).toHaveLength(inList);
});

it('never loads a picture from another server', () => {
  stubFetch({});
  // Covers a full address and one without a scheme, which a browser would also load from the other
  // host.
  const message = withPictures('https://elsewhere.example/one.png', '//elsewhere.example/two.png');
  const { container } = show(
    <>
      <AttachmentGallery message={message} />
      <MessageAttachments message={message} threadId="t" skipImagesR12 />
    </>,
  );
  // Reads the attribute as written, because the `src` property would return a resolved address.
  // Only the last part of each path remains.
  const sources = [...container.querySelectorAll('img')].map((img) => img.getAttribute('src'));
  expect(sources).toEqual(['/api/attachments/one.png', '/api/attachments/two.png']);
});

it('offers the download of a HEIC photo that the browser cannot show', async () => {
  stubFetch({});
  // jsdom has no object URLs. Assigning to the existing `URL` keeps its constructor working.
  vi.stubGlobal(
    'URL',
    Object.assign(URL, { createObjectURL: () => 'blob:a', revokeObjectURL() {} }),
  );
  show(<MessageAttachments message={withPictures('a/one.heic')} threadId="t" />);
  // The image appears only after its blob has loaded, hence the wait. jsdom does not decode
  // pictures, so the error event stands for a browser that cannot.
  fireEvent.error(await screen.findByRole('img'));
  expect(screen.getByText(/^This browser can't show this HEIC file/)).toBeTruthy();
  // The preview button is gone and only the download remains.
  expect(screen.getAllByRole('button').map((button) => button.ariaLabel)).toEqual([
    'Download Name of a/one.heic',
  ]);
});
