/*
 * Renders an on/off button that keeps no state: a click passes the opposite of `checked` to
 * `onChange`, and the look changes once the parent passes the new value back.
 */
import type { ButtonHTMLAttributes } from 'react';
import './Switch.css';

interface SwitchProps extends Omit<ButtonHTMLAttributes<HTMLButtonElement>, 'onChange'> {
  checked: boolean;
  onChange: (checked: boolean) => void;
  /** The accessible name. */
  label: string;
  testId?: string;
}

/**
 * `rest` is spread before the fixed attributes, so a caller's `type`, `role` or `onClick` cannot
 * replace them.
 */
export function Switch({ checked, onChange, label, testId, className = '', ...rest }: SwitchProps) {
  return (
    <button
      {...rest}
      type="button"
      role="switch"
      aria-checked={checked}
      aria-label={label}
      className={`switch r18-switch ${checked ? 'is-on' : ''} ${className}`.trim()}
      data-r18-switch={testId}
      onClick={() => onChange(!checked)}
    />
  );
}

export { Switch as SettingsSwitch };
