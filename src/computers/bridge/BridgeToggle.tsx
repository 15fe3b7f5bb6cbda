/*
 * Draws a settings row with a switch. It keeps no state, so the caller has to pass the new value
 * back through isOn.
 */
import type { ReactNode } from 'react';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { Switch } from '../../shell/kit/Switch';

interface BridgeToggleProps {
  name: string;
  icon: ReactNode;
  /**
   * Labels both the row and its switch.
   */
  title: string;
  hint: string;
  isOn: boolean;
  onChange: (isOn: boolean) => void;
}

export function BridgeToggle({ name, icon, title, hint, isOn, onChange }: BridgeToggleProps) {
  return (
    <SettingsRow
      className="ub19f-toggle"
      dataAttributes={{ 'data-ub19f-toggle': name }}
      icon={icon}
      label={title}
      sub={hint}
      trailing={<Switch label={title} checked={isOn} onChange={onChange} />}
    />
  );
}
