/*
 * Drives the avatar studio through its roles and labels, and reads the outcome mainly from the
 * look draft instead of the markup. Host joins useLookDraft to the component and copies the draft
 * into the shared variable `look` on each render, so assertions see the state after the last
 * click. Local storage is cleared before each test and the rendered tree removed after it.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { I18nProvider } from '../../../i18n/I18nProvider';
import type { MascotLook } from '../looks/defaultLook';
import { currentMascotPack } from '../looks/packStore';
import { AvatarStudio } from './AvatarStudio';
import { useLookDraft } from './useLookDraft';

let look: MascotLook;

function Host({ start }: { start: MascotLook }) {
  const draft = useLookDraft(start);
  look = draft.look;
  return <AvatarStudio {...draft.studio} botName="Scout" />;
}

const open = (start: MascotLook = { face: 'cat', color: 'red' }) =>
  render(
    <I18nProvider>
      <Host start={start} />
    </I18nProvider>,
  );
/**
 * `hidden: true` also finds elements outside the accessibility tree; getByRole throws unless
 * exactly one element matches.
 */
const press = (role: string, name: string) =>
  fireEvent.click(screen.getByRole(role, { name, hidden: true }));

beforeEach(() => localStorage.clear());
afterEach(cleanup);

it('selects a lion with its colour, and removes it when another pack is selected', () => {
  open();
  press('radio', 'Platinum Ice · Research');
  // The lion brings its own colour, so red becomes white, while the face stays in the look beneath
  // it.
  expect(look).toEqual({
    face: 'cat',
    color: 'white',
    custom: { kind: 'lion', id: 'lion-platinum' },
  });
  press('tab', 'Marks');
  // Only `custom` is dropped: the earlier red does not come back.
  expect(look).toEqual({ face: 'cat', color: 'white' });
  expect(currentMascotPack()).toBe('marks');
  const faces = screen.getByRole('radiogroup', { name: 'Face' });
  expect(faces.querySelectorAll('button')).toHaveLength(12);
  press('radio', 'Analytics · QA');
  expect(look.face).toBe('koala');
});

it('accepts a safe SVG drawing, and keeps the text of a rejected one', async () => {
  open();
  press('tab', 'My Custom');
  const box = screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Paste result' });
  const paste = (text: string) => {
    fireEvent.change(box, { target: { value: text } });
    press('button', 'Paste result');
  };
  // This text begins neither as an image data URL nor as an SVG tag, so it is refused before the
  // sanitizer sees it.
  paste('a lion, please');
  expect((await screen.findByRole('alert')).textContent).toMatch(/^Paste SVG code/);
  paste('<svg xmlns="http://www.w3.org/2000/svg"><script>1</script></svg>');
  // The alert of the first paste may still be on screen, so the wait is for its new text and not
  // for its presence.
  await waitFor(() => expect(screen.getByRole('alert').textContent).toMatch(/safety check/));
  expect(box.value).toContain('script');
  expect(look.custom).toBeUndefined();

  // An event attribute is stripped and the rest of the drawing accepted, whereas the script
  // element above made the whole drawing fail.
  paste('<svg xmlns="http://www.w3.org/2000/svg" onload="x"><circle r="9"/></svg>');
  await waitFor(() => expect(box.value).toBe(''));
  expect(screen.queryByRole('alert')).toBeNull();
  expect(look.custom).toMatchObject({ kind: 'svg', svg: expect.not.stringContaining('onload') });
  press('button', 'Back to faces');
  expect(look.custom).toBeUndefined();
});

it('selecting a pack removes a custom picture, and its own tab does not restore it', () => {
  const drawing = { kind: 'svg', svg: '<svg xmlns="http://www.w3.org/2000/svg"/>' } as const;
  open({ face: 'cat', color: 'red', custom: drawing });
  // This tab only opens a panel, so the drawing survives until a pack is selected.
  press('tab', 'Photo / Twin');
  expect(look.custom).toEqual(drawing);
  press('tab', 'Toys');
  expect(look.custom).toBeUndefined();
  // The pack has already discarded the drawing, so this tab has nothing to bring back.
  press('tab', 'My Custom');
  expect(look).toEqual({ face: 'cat', color: 'red' });
});

it('arrow keys move the focus within a group without selecting', () => {
  open();
  const red = screen.getByRole('radio', { name: 'Red' });
  red.focus();
  fireEvent.keyDown(red, { key: 'ArrowLeft' });
  expect(document.activeElement?.getAttribute('aria-label')).toBe('Cocoa');
  expect(look.color).toBe('red');
});
