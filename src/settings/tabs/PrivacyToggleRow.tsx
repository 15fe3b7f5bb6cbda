import { LockKeyhole } from 'lucide-react';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { Switch } from '../../shell/kit/Switch';
import { useAction } from '../../shell/kit/useAction';

interface PrivacyToggleRowProps {
  label: string;
  description: string;
  checked: boolean;
  disabled?: boolean;
  onChange: (checked: boolean) => Promise<unknown>;
}

/**
 * A switch whose value is stored in the engine. It changes only after the engine has saved the
 * new value.
 */
export function PrivacyToggleRow({
  label,
  description,
  checked,
  disabled = false,
  onChange,
}: PrivacyToggleRowProps) {
  const { running, run, error } = useAction();
  return (
    <SettingsRow
      icon={<LockKeyhole />}
      label={label}
      sub={
        <>
          {description}
          {error && <span role="alert">{error}</span>}
        </>
      }
      trailing={
        <Switch
          label={label}
          checked={checked}
          disabled={disabled || running !== null}
          onChange={(value) => run('change', () => onChange(value))}
        />
      }
    />
  );
}
