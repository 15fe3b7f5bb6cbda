import { Row } from '../../shell/kit/Row';
import { Switch } from '../../shell/kit/Switch';

interface SwitchRowProps {
  label: string;
  note: string;
  isOn: boolean;
  disabled?: boolean;
  onChange: (isOn: boolean) => void;
}

export const SwitchRow = ({ label, note, isOn, disabled, onChange }: SwitchRowProps) => (
  <Row
    isMultiline
    title={label}
    note={note}
    actions={<Switch checked={isOn} onChange={onChange} label={label} disabled={disabled} />}
  />
);
