/*
 * Renders the library panel against the real tool store in localStorage and checks what must
 * survive an update: typed text when new thread data arrives, and keyboard focus when a row leaves
 * the list.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { LibraryPanelSeq78 } from './LibraryPanelSeq78';
import { saveToLibrary } from './saveToLibrary';

test('keeps the typed search and data when the bot sends new data', () => {
  saveToLibrary({ title: 'Trip', html: '<p>', version: 1, kind: 'html', stateKey: 't:a' });
  const element = (threadJson: string | null) => (
    <I18nProvider>
      <LibraryPanelSeq78 onClose={() => {}} threadJson={threadJson} accountId={null} />
    </I18nProvider>
  );
  const { rerender } = render(element(null));
  fireEvent.change(screen.getByLabelText('Search tools'), { target: { value: 'tri' } });
  // Only threadJson differs here, so the panel must keep its view state instead of building a new
  // one, which would empty the search.
  rerender(element('{"a":1}'));
  expect(screen.getByLabelText('Search tools')).toHaveProperty('value', 'tri');

  // The form opens after the rerender and has to show the JSON of that moment, not the null from
  // the first render.
  fireEvent.click(screen.getByRole('button', { name: 'Refresh with data' }));
  const data = screen.getByRole('textbox', { name: /^JSON/ });
  expect(data).toHaveProperty('value', '{"a":1}');
  fireEvent.change(data, { target: { value: '{"a":2}' } });
  // The open form read the thread once, so a newer block must not overwrite the user's edit.
  rerender(element('{"a":3}'));
  expect(screen.getByRole('textbox', { name: /^JSON/ })).toHaveProperty('value', '{"a":2}');
});

test('moves the focus to the next tool after one is archived', () => {
  // The previous test leaves its tool in storage, which would add a third row.
  localStorage.clear();
  for (const stateKey of ['t:a', 't:b'])
    saveToLibrary({ title: stateKey, html: '<p>', version: 1, kind: 'html', stateKey });
  render(
    <I18nProvider>
      <LibraryPanelSeq78 onClose={() => {}} threadJson={null} accountId={null} />
    </I18nProvider>,
  );
  // A string name has to match in full, so the toggle with its count, such as "Archive · 2", is
  // not among these buttons.
  const archive = () => screen.getAllByRole('button', { name: 'Archive' });
  const [first, second] = archive();
  fireEvent.click(first as HTMLElement);
  expect(archive()).toEqual([second]);
  expect(document.activeElement).toBe(second);
  // No row is left to take the focus now, so it goes to the archive toggle.
  fireEvent.click(second as HTMLElement);
  expect(document.activeElement?.textContent).toBe('Archive · 2');
});
