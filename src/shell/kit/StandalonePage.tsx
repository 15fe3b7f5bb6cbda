import type { ComponentProps, ReactNode } from 'react';
import { LanguageSwitcher } from '../../i18n/LanguageSwitcher';
import { LionLockup } from './LionLockup';
import './StandalonePage.css';

interface StandalonePageProps extends ComponentProps<'div'> {
  /** More controls for the header. */
  tools?: ReactNode;
}

/** The frame of pages outside the workspace, such as the sign-in. */
export function StandalonePage({ className, tools, children, ...marks }: StandalonePageProps) {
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
