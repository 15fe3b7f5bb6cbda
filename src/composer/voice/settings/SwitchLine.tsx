/*
 * Shows a switch beside its label and note; the label also goes to the switch itself, and a given
 * mark becomes an empty attribute there.
 */
import { Switch } from '../../../shell/kit/Switch';

interface SwitchLineProps {
  label: string;
  note: string;
  checked: boolean;
  onChange: (checked: boolean) => void;
  /** An attribute by which it is found. */
  mark?: `data-${string}`;
}

export const SwitchLine = ({ label, note, mark, ...rest }: SwitchLineProps) => (
  <div className="live-voice-switch">
    <span>
      {label}
      <small>{note}</small>
    </span>
    <Switch label={label} {...(mark && { [mark]: '' })} {...rest} />
  </div>
);
