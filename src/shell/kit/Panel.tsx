import type { ComponentProps, ReactNode } from 'react';
import { PageTitle, type PageTitleProps } from './PageTitle';
import { Skeleton } from './Skeleton';
import { UnavailableState } from './UnavailableState';
import './Panel.css';

interface PanelProps extends Omit<ComponentProps<'section'>, 'title'> {
  /** Omit it if the dialog around the panel already has a title. */
  head?: PageTitleProps;
  /**
   * Controls above the body, such as a filter. They also show while the body is loading, empty or
   * failed.
   */
  tools?: ReactNode;
  /** The reason why the body could not be loaded. */
  error?: string | null;
  onRetry?: () => void;
  isRetrying?: boolean;
  /** The text to show while the body is loading. */
  loading?: string | false;
  /** Replaces a body without entries. */
  empty?: ReactNode;
}

/**
 * A page or a section of a dialog. It has a title, and a body that can be loading, empty or
 * failed.
 */
export function Panel({
  head,
  tools,
  error,
  onRetry,
  isRetrying,
  loading,
  empty,
  className = '',
  children,
  ...rest
}: PanelProps) {
  const body = loading ? <Skeleton label={loading} /> : empty || children;
  return (
    <section className={`panel ${className}`.trim()} {...rest}>
      {head && <PageTitle {...head} />}
      {tools}
      {error ? <UnavailableState description={error} onRetry={onRetry} busy={isRetrying} /> : body}
    </section>
  );
}
