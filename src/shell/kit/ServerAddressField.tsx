import type { ComponentProps } from 'react';
import { addUrlScheme } from './addUrlScheme';
import { TextField } from './TextField';

interface ServerAddressFieldProps
  extends Omit<ComponentProps<typeof TextField>, 'type' | 'value' | 'onChange' | 'onBlur'> {
  value: string;
  onValue: (address: string) => void;
}

/** A field for the URL of a server. It adds a missing scheme when it loses the focus. */
export function ServerAddressField({ value, onValue, ...rest }: ServerAddressFieldProps) {
  const complete = () => {
    const address = addUrlScheme(value);
    if (address !== value) onValue(address);
  };
  return (
    <TextField
      {...rest}
      type="url"
      value={value}
      onChange={({ target }) => onValue(target.value)}
      onBlur={complete}
    />
  );
}
