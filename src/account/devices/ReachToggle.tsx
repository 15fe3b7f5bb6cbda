/*
 * Draws one settings row with a label, a hint and an on/off control. It keeps no state: the
 * position shown is the `checked` value from the parent, and a flip only goes out through
 * `onChange`.
 */
import type { ReactNode } from 'react';
import { Row } from '../../shell/kit/Row';
import { Spinner } from '../../shell/kit/Spinner';
import { Switch } from '../../shell/kit/Switch';

interface ReachToggleProps {
  id: string;
  icon: ReactNode;
  label: string;
  hint: string;
  checked: boolean;
  /**
   * While true, a spinner replaces the switch, so no second change can start from this row.
   */
  isBusy: boolean;
  disabled: boolean;
  onChange: (on: boolean) => void;
  children?: ReactNode;
}

/** The switch for one kind of remote access. */
export function ReachToggle({
  id,
  icon,
  label,
  hint,
  checked,
  isBusy,
  disabled,
  onChange,
  children,
}: ReachToggleProps) {
  return (
    <Row
      className="dev590-toggle"
      data-dev590-toggle={id}
      isMultiline
      mark={icon}
      title={<strong>{label}</strong>}
      note={<small>{hint}</small>}
      actions={
        isBusy ? (
          <Spinner />
        ) : (
          <Switch checked={checked} disabled={disabled} onChange={onChange} label={label} />
        )
      }
    >
      {children}
    </Row>
  );
}
