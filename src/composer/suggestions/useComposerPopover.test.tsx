/*
 * Tests the ranking and the popover as a user meets it, through a real text field with key events.
 * `Field` connects the hook to a textarea, and `openField` renders it and returns helpers for
 * typing and pressing keys. The tests cover closing with Escape, running a command and inserting a
 * mention.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { useRef, useState } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { rankSuggestions, type SuggestionItem, useComposerPopover } from './useComposerPopover';

afterEach(cleanup);

it('ranks matches at the start of a label before those inside it or in the hint', () => {
  const item = (label: string, hint?: string): SuggestionItem => ({
    id: label,
    group: 'skill',
    label,
    ...(hint && { hint }),
  });
  // These two match only through their hint, so they must come last although they are first in the
  // input.
  const items = ['Mail', 'Notes'].map((label) => item(label, 'Reads reports'));
  items.push(item('Unrepeated'), item('weekly-Report'), item('Repair'), item('Reply'));
  // The query has a leading space and capitals, which must not affect the matches.
  const labels = rankSuggestions(items, ' RE').map(({ label }) => label);
  expect(labels).toEqual(['Repair', 'Reply', 'weekly-Report', 'Unrepeated', 'Mail', 'Notes']);
  expect(rankSuggestions(items, '', 2)).toEqual(items.slice(0, 2));
});

/**
 * Shared by the whole file and not reset, so the call checks rely on a single test running this
 * command.
 */
const find = vi.fn();
const offered: Record<string, SuggestionItem[]> = {
  '/': [{ id: 'find', group: 'command', label: 'find', run: find }],
  '@': ['Mira', 'Otto'].map((label) => ({
    id: label,
    group: 'bot',
    label,
    insert: `@${label}`,
  })),
};

/**
 * Holds the text in state like a real composer, so that text set by the popover returns to it as
 * the new value.
 */
function Field({ onOpenKind }: { onOpenKind: (kind: string) => void }) {
  const field = useRef<HTMLTextAreaElement>(null);
  const [text, setText] = useState('');
  const popover = useComposerPopover({
    textareaRef: field,
    value: text,
    setValue: setText,
    items: (kind) => offered[kind] ?? [],
    onOpenKind,
  });
  return (
    <>
      {popover.element}
      <textarea
        ref={field}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={popover.onKeyDown}
      />
    </>
  );
}

/**
 * Focuses the field before the test types, and returns the `onOpenKind` mock so that its calls can
 * be checked.
 */
function openField() {
  const onOpenKind = vi.fn();
  render(
    <I18nProvider>
      <Field onOpenKind={onOpenKind} />
    </I18nProvider>,
  );
  const field = screen.getByRole<HTMLTextAreaElement>('textbox');
  field.focus();
  const write = (value: string) => fireEvent.change(field, { target: { value } });
  /** Returns false if the popover has handled the key. */
  const press = (key: string, more = {}) => fireEvent.keyDown(field, { key, ...more });
  return { field, write, press, onOpenKind };
}

it('stays closed after Escape until a new trigger is typed', async () => {
  const { write, press, onOpenKind } = openField();
  write('@');
  await screen.findByRole('listbox');
  press('Escape');
  // The same trigger gets a longer query, which must not undo the Escape.
  write('@m');
  expect(screen.queryByRole('listbox')).toBeNull();
  // True means that the default action was not prevented, so Enter still belongs to the text
  // field.
  expect(press('Enter')).toBe(true);
  // Removing the trigger ends the dismissal, and the next "@" counts as new.
  write('');
  write('@');
  expect(screen.getByRole('listbox')).toBeTruthy();
  // The list was opened twice for "@", but the callback is expected only once.
  expect(onOpenKind.mock.calls).toEqual([['@']]);
});

it('runs a command and removes only its trigger from the text', async () => {
  const { field, write, press } = openField();
  write('One\n/fi');
  await screen.findByRole('listbox');
  // Key code 229 and `isComposing` both mark keys that belong to an input method. Enter then
  // confirms the composed text and must not select a suggestion.
  expect(press('Enter', { keyCode: 229 })).toBe(true);
  expect(press('Enter', { isComposing: true })).toBe(true);
  expect(find).not.toHaveBeenCalled();
  expect(press('Enter')).toBe(false);
  expect(find).toHaveBeenCalledOnce();
  // Only "/fi" is removed. The first line and its line break stay.
  expect(field.value).toBe('One\n');
  expect(screen.queryByRole('listbox')).toBeNull();
});

it('selects a bot with the arrow keys and inserts its name with Tab', async () => {
  const { field, write, press } = openField();
  write('@ now');
  // Puts the caret right after "@" and before " now". Moving it changes no text, so the key event
  // below lets the popover notice it.
  field.setSelectionRange(1, 1);
  fireEvent.keyUp(field);
  await screen.findByRole('listbox');
  // The first option is active at the start, so going up wraps around to the last one.
  press('ArrowUp');
  expect(screen.getByRole('option', { selected: true }).textContent).toBe('@Otto');
  press('ArrowDown');
  press('Tab');
  expect(field.value).toBe('@Mira now');
  expect(field.selectionStart).toBe(5);
  // The inserted "@Mira" looks like a new mention, but the list must not open again for it.
  fireEvent.keyUp(field);
  expect(screen.queryByRole('listbox')).toBeNull();
});
