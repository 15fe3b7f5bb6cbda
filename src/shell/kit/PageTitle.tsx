/*
 * Lays out an eyebrow, a heading with its icon and a description in one block, followed by the
 * action. `isSection` changes the heading from h1 to h2 and adds the section classes, so a title
 * inside a page must set it to avoid a second h1.
 */
import type { ReactNode } from 'react';
import './PageTitle.css';

export interface PageTitleProps {
  eyebrow?: string;
  icon?: ReactNode;
  title: string;
  description?: ReactNode;
  action?: ReactNode;
  /** Whether this is the title of a section, not of the whole page. */
  isSection?: boolean;
}

export function PageTitle(props: PageTitleProps) {
  const { eyebrow, icon, title, description, action, isSection } = props;
  // The capital letter matters: JSX would take a lower-case name as a literal tag, not as this
  // variable.
  const Heading = isSection ? 'h2' : 'h1';
  return (
    <div className={isSection ? 'page-title section-title' : 'page-title'}>
      <div className="page-title__text">
        {eyebrow && <span className="eyebrow">{eyebrow}</span>}
        <Heading>
          {icon}
          {title}
        </Heading>
        {description && (
          <p className={isSection ? 'section-description' : undefined}>{description}</p>
        )}
      </div>
      {action}
    </div>
  );
}
