import { render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { useListFocus } from './useListFocus';

function Choices({ isBusy = false, chosen = '' }) {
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
