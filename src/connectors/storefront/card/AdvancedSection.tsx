import type { ReactNode } from 'react';

interface AdvancedSectionProps {
  /** Otherwise the content stands open, without a frame. */
  isFolded: boolean;
  label: string;
  marks: Record<`data-${string}`, string>;
  children: ReactNode;
}

/** What few people need, behind a line of its own. */
export function AdvancedSection({ isFolded, label, marks, children }: AdvancedSectionProps) {
  if (!isFolded) return children;
  return (
    <details className="wave1-advanced" {...marks}>
      <summary>{label}</summary>
      {children}
    </details>
  );
}
