/*
 * Checks at which moment a server address gets its scheme, by typing into the field and then
 * leaving it.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { expect, it } from 'vitest';
import { ServerAddressField } from './ServerAddressField';

/**
 * Holds the text as a real parent would. The field is controlled, so without this state it would
 * not keep what is typed.
 */
function Form() {
  const [address, setAddress] = useState('');
  return <ServerAddressField label="Address" value={address} onValue={setAddress} />;
}

it('adds the missing URL scheme when the field loses focus, not while typing', () => {
  render(<Form />);
  const field = screen.getByLabelText<HTMLInputElement>('Address');
  fireEvent.change(field, { target: { value: 'localhost:11434/v1' } });
  expect(field.value).toBe('localhost:11434/v1');
  fireEvent.blur(field);
  expect(field.value).toBe('http://localhost:11434/v1');
});
