import './ProgressBar.css';

interface ProgressBarProps {
  /** From 0 to 1. Leave it out if the end is unknown. */
  value?: number;
  /** The accessible name. */
  label: string;
  /** A text below the bar that describes the progress. */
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
