import { Check, CircleAlert, CircleStop } from 'lucide-react';
import type { ToolStep } from '../../shell/engineState/types';
import { Spinner } from '../../shell/kit/Spinner';

/** Pass a `label` if no text beside the icon names the status. */
export function StatusIcon({ status, label }: { status: ToolStep['status']; label?: string }) {
  if (status === 'running') return <Spinner label={label} />;
  const Icon = { success: Check, error: CircleAlert, cancelled: CircleStop }[status];
  const name = label ? { role: 'img', 'aria-label': label } : { 'aria-hidden': true };
  return <Icon className={`status-icon is-${status}`} {...name} />;
}
