import './ProgressBar.css';

interface ProgressBarProps {
  /** From 0 to 1; without it the end is unknown. */
  value?: number;
  /** Its name for screen readers. */
  label: string;
  /** How far it is, in words, below the bar. */
  note?: string;
}

export function ProgressBar({ value, label, note }: ProgressBarProps) {
  return (
    <div className="progress">
      <progress value={value} aria-label={label} />
      {note && <span className="progress__note">{note}</span>}
    </div>
  );
}
