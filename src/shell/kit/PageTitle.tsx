import type { ReactNode } from 'react';
import './PageTitle.css';

export interface PageTitleProps {
  eyebrow?: string;
  title: string;
  description?: ReactNode;
  action?: ReactNode;
  /** Whether this is the title of a section, not of the whole page. */
  isSection?: boolean;
}

export function PageTitle({ eyebrow, title, description, action, isSection }: PageTitleProps) {
  const Heading = isSection ? 'h2' : 'h1';
  return (
    <div className={isSection ? 'page-title section-title' : 'page-title'}>
      <div className="page-title__text">
        {eyebrow && <span className="eyebrow">{eyebrow}</span>}
        <Heading>{title}</Heading>
        {description && (
          <p className={isSection ? 'section-description' : undefined}>{description}</p>
        )}
      </div>
      {action}
    </div>
  );
}
