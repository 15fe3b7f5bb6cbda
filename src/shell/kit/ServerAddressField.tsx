import type { ComponentProps } from 'react';
import { TextField } from './TextField';
import { withScheme } from './withScheme';

interface ServerAddressFieldProps
  extends Omit<ComponentProps<typeof TextField>, 'type' | 'value' | 'onChange' | 'onBlur'> {
  value: string;
  onValue: (address: string) => void;
}

/** The address of a server. Whoever leaves the field finds there what they left out. */
export function ServerAddressField({ value, onValue, ...rest }: ServerAddressFieldProps) {
  const complete = () => {
    const address = withScheme(value);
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
