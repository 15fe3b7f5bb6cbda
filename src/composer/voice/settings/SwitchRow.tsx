/*
 * Lays out a label, a note and a switch in one row, and puts the optional data attribute on the
 * switch, not on the row.
 */
import { Switch } from '../../../shell/kit/Switch';

interface SwitchRowProps {
  label: string;
  note: string;
  checked: boolean;
  onChange: (checked: boolean) => void;
  dataAttribute?: `data-${string}`;
}

export const SwitchRow = ({ label, note, dataAttribute, ...rest }: SwitchRowProps) => (
  <div className="live-voice-switch">
    <span>
      {label}
      <small>{note}</small>
    </span>
    <Switch label={label} {...(dataAttribute && { [dataAttribute]: '' })} {...rest} />
  </div>
);
