/*
 * Checks where the focus lands after a list was busy, by rerendering two small components from
 * idle to busy and back. One covers a pressed button that stays disabled, the other a row that
 * disappears. Both containers need `tabIndex={-1}`, because the hook may fall back to focusing the
 * container itself.
 */
import { render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { useListFocus } from './useListFocus';

function Choices({ isBusy = false, chosen = '' }) {
  // Here each button is its own row, so the selector replaces the default `li`.
  const group = useListFocus<HTMLDivElement>(isBusy, 'button');
  return (
    <div ref={group} tabIndex={-1} data-testid="choices">
      {['Here', 'There'].map((name) => (
        <button key={name} type="button" disabled={isBusy || name === chosen}>
          {name}
        </button>
      ))}
    </div>
  );
}

it('keeps the focus in the group when the pressed button stays disabled', () => {
  const { rerender } = render(<Choices />);
  screen.getByText('There').focus();
  rerender(<Choices isBusy />);
  rerender(<Choices chosen="There" />);
  expect(document.activeElement).toBe(screen.getByTestId('choices'));
});

function Tasks({ isBusy = false, names = ['Rent', 'Dentist', 'Garden'] }) {
  const list = useListFocus<HTMLUListElement>(isBusy);
  return (
    <>
      <a href="#help">Help</a>
      <ul ref={list} tabIndex={-1}>
        {names.map((name) => (
          <li key={name}>
            <button type="button" disabled={isBusy}>
              {name}
            </button>
          </li>
        ))}
      </ul>
    </>
  );
}

const left = ['Rent', 'Garden'];

// Each case lists the renders after the busy one. Dentist has place 1, and once it is gone, place
// 1 is Garden. In the last case `{}` first gives Dentist its focus back.
it.each([
  ['during the action', [{ isBusy: true, names: left }, { names: left }]],
  ['when the action ends', [{ names: left }]],
  ['only after the action', [{}, { names: left }]],
])('focuses the next button if the row is removed %s', (_when, renders) => {
  const { rerender } = render(<Tasks />);
  screen.getByText('Dentist').focus();
  rerender(<Tasks isBusy />);
  for (const props of renders) rerender(<Tasks {...props} />);
  expect(document.activeElement).toBe(screen.getByText('Garden'));
});

it('leaves the focus where the user has moved it before the row is removed', () => {
  const { rerender } = render(<Tasks />);
  screen.getByText('Dentist').focus();
  rerender(<Tasks isBusy />);
  rerender(<Tasks />);
  // Help lies outside the list, so the remembered button must not pull the focus to Garden.
  screen.getByText('Help').focus();
  rerender(<Tasks names={left} />);
  expect(document.activeElement).toBe(screen.getByText('Help'));
});
