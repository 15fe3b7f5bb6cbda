export interface Status {
  tone: 'success' | 'danger';
  text: string;
}

/** What came of the last step. */
export function StatusLine({ status }: { status: Status | null }) {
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
