import './Skeleton.css';

const widths = ['90%', '72%', '40%', '84%', '60%'];

interface SkeletonProps {
  /** What is loading, for screen readers. */
  label: string;
  lines?: number;
}

/**
 * A placeholder for text that is loading. It appears after 200 ms, so that fast content does not
 * flicker.
 */
export function Skeleton({ label, lines = 3 }: SkeletonProps) {
  return (
    <div className="skeleton" role="status" aria-label={label}>
      {Array.from({ length: lines }, (_, line) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the order of the lines never changes
        <span key={line} style={{ width: widths[line % widths.length] }} />
      ))}
    </div>
  );
}
