import type { ComponentProps, ReactNode } from 'react';
import { LanguageSwitcher } from '../../i18n/LanguageSwitcher';
import { LionLockup } from './LionLockup';
import './FrontPage.css';

interface FrontPageProps extends ComponentProps<'div'> {
  /** What else stands in the line at the top. */
  tools?: ReactNode;
}

/** A page that comes before the workspace, or stands beside it. */
export function FrontPage({ className, tools, children, ...marks }: FrontPageProps) {
  return (
    <div className={`front-page ${className}`} {...marks}>
      <header>
        <LionLockup height={30} />
        <LanguageSwitcher compact />
        {tools}
      </header>
      {children}
    </div>
  );
}
