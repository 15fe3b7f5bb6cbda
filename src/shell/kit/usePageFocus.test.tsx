import { cleanup, render, screen } from '@testing-library/react';
import { useRef } from 'react';
import { afterEach, expect, it } from 'vitest';
import { usePageFocus } from './usePageFocus';

afterEach(cleanup);

/** A list whose entries open pages. The page "more" is a list as well. */
function Pages({ open, entries }: { open: string[]; entries: string[] }) {
  const container = useRef<HTMLDivElement>(null);
  usePageFocus(container, open, '.back', 'more');
  const page = open.at(-1);
  return (
    <div ref={container}>
      {page && (
        <button type="button" className="back">
          {`Back from ${page}`}
        </button>
      )}
      {(!page || page === 'more') &&
        entries.map((id) => (
          <button key={id} type="button" data-entry={id}>
            {id}
          </button>
        ))}
    </div>
  );
}

it('focuses the back button of an opened page, and its list entry after going back', () => {
  const entries = ['tea', 'more', 'a "quoted" one'];
  const { rerender } = render(<Pages open={[]} entries={entries} />);
  expect(document.activeElement).toBe(document.body);
  const steps: [open: string[], focused: string][] = [
    [['more'], 'Back from more'],
    [['more', 'a "quoted" one'], 'Back from a "quoted" one'],
    [['more'], 'a "quoted" one'],
    [[], 'more'],
    // The page "hidden" is not among the entries of the list, so the fallback entry "more" gets
    // the focus after it.
    [['hidden'], 'Back from hidden'],
    [['tea'], 'Back from tea'],
    [[], 'tea'],
    [['hidden'], 'Back from hidden'],
    [[], 'more'],
  ];
  for (const [open, focused] of steps) {
    rerender(<Pages open={open} entries={entries} />);
    expect(document.activeElement, focused).toBe(screen.getByRole('button', { name: focused }));
  }
});
