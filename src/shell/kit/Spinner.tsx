/*
 * Draws a loading mark, which is hidden from screen readers unless it has a non-empty label.
 */
import './Spinner.css';

export function Spinner({ label }: { label?: string }) {
  return label ? (
    <span className="spinner" role="status" aria-label={label} />
  ) : (
    <span className="spinner" aria-hidden="true" />
  );
}
