/*
 * Fills a place that has no content with an icon, a heading and, where given, a description and an
 * action. The icon is hidden from screen readers, so the title must carry the meaning.
 */
import { Inbox } from 'lucide-react';
import type { ReactNode } from 'react';
import './EmptyState.css';

interface EmptyStateProps {
  /**
   * Leaving it out gives the inbox picture, while null leaves the span around it empty.
   */
  icon?: ReactNode;
  title: string;
  description?: ReactNode;
  action?: ReactNode;
  compact?: boolean;
}

/** Explains what will appear here, and offers the first step. */
export function EmptyState({
  icon = <Inbox />,
  title,
  description,
  action,
  compact = false,
}: EmptyStateProps) {
  return (
    <div className={compact ? 'empty-state empty-state--compact' : 'empty-state'}>
      <span className="empty-state__icon" aria-hidden="true">
        {icon}
      </span>
      <h2>{title}</h2>
      {description && <p>{description}</p>}
      {action && <div className="empty-state__action">{action}</div>}
    </div>
  );
}
