import type { ComponentProps, ReactNode } from 'react';
import { LanguageSwitcher } from '../../i18n/LanguageSwitcher';
import { LionMark } from './LionMark';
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

/** The lion logo beside the product's name. */
function LionLockup({ height = 34 }: { height?: number }) {
  return (
    <span className="tolva-lockup83 tolva-lion-lockup" data-brand-lockup="lion">
      <LionMark variant="bare" size={height} />
      <strong>Tolva</strong>
    </span>
  );
}
