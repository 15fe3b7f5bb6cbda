/*
 * Checks that pointer and key events reach `onClose` only while the element is open and the
 * pointer is outside it. The mock is never reset, so each expected count is a running total.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { useRef } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { useOutsideClick } from './useOutsideClick';

afterEach(cleanup);

function Sheet({ isOpen, onClose }: { isOpen: boolean; onClose: () => void }) {
  const sheet = useRef<HTMLDivElement>(null);
  useOutsideClick(isOpen, sheet, onClose);
  return <div ref={sheet}>inside</div>;
}

it('closes an open element on a click outside and on Escape', () => {
  const onClose = vi.fn();
  const { rerender } = render(<Sheet isOpen onClose={onClose} />);
  fireEvent.pointerDown(screen.getByText('inside'));
  expect(onClose).not.toHaveBeenCalled();
  fireEvent.pointerDown(document.body);
  fireEvent.keyDown(document.body, { key: 'Escape' });
  expect(onClose).toHaveBeenCalledTimes(2);
  rerender(<Sheet isOpen={false} onClose={onClose} />);
  // The rerender has removed the document listeners, so the total stays at two.
  fireEvent.pointerDown(document.body);
  expect(onClose).toHaveBeenCalledTimes(2);
});
