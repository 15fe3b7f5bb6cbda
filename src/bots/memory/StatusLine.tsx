/**
 * Shows how an action ended: failures are announced as alerts, successes as a quieter status, and
 * null renders nothing.
 */
export interface ActionStatus {
  tone: 'success' | 'danger';
  text: string;
}

export function StatusLine({ status }: { status: ActionStatus | null }) {
  if (!status) return null;
  const { tone, text } = status;
  return (
    <p
      className={tone === 'danger' ? 'mem590-status form-error' : 'mem590-status'}
      role={tone === 'danger' ? 'alert' : 'status'}
      data-mem590-status={tone}
    >
      {text}
    </p>
  );
}
