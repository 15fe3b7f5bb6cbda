import type { ComponentProps, ReactNode } from 'react';
import { PageTitle, type PageTitleProps } from './PageTitle';
import { Skeleton } from './Skeleton';
import { UnavailableState } from './UnavailableState';
import './Panel.css';

interface PanelProps extends Omit<ComponentProps<'section'>, 'title'> {
  /** Absent where the window around it has one already. */
  head?: PageTitleProps;
  /** Stands above the body whatever its state: a filter, a form. */
  tools?: ReactNode;
  /** Why the body could not be loaded. */
  error?: string | null;
  onRetry?: () => void;
  /** The retry is under way. */
  isRetrying?: boolean;
  /** What is loading, in words. */
  loading?: string | false;
  /** Takes the place of a body without entries. */
  empty?: ReactNode;
}

/** A page of a window, or a part of one: its head, and a body that may fail, load or be empty. */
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
