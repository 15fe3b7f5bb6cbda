import type { ReactNode } from 'react';

interface AdvancedSectionProps {
  /** If false, the content is shown directly, without a collapsible section. */
  isFolded: boolean;
  label: string;
  dataAttributes: Record<`data-${string}`, string>;
  children: ReactNode;
}

/** A collapsible section for rarely used settings. */
export function AdvancedSection({
  isFolded,
  label,
  dataAttributes,
  children,
}: AdvancedSectionProps) {
  if (!isFolded) return children;
  return (
    <details className="wave1-advanced" {...dataAttributes}>
      <summary>{label}</summary>
      {children}
    </details>
  );
}
