import { RefreshCw } from 'lucide-react';
import type { ReactNode } from 'react';
import { IconButton } from '../../shell/kit/IconButton';
import { Spinner } from '../../shell/kit/Spinner';
import type { ProfileData } from './useProfileData';

interface ToolsHeadProps {
  eyebrow?: string;
  title: string;
  children?: ReactNode;
  /** Adds a refresh button with this label. */
  refresh?: { label: string; data: ProfileData };
}

export function ToolsHead({ eyebrow, title, children, refresh }: ToolsHeadProps) {
  return (
    <header className="profile-tools__head">
      <div>
        {eyebrow && <span className="eyebrow">{eyebrow}</span>}
        <h3>{title}</h3>
      </div>
      <div className="profile-tools__buttons">
        {children}
        {refresh && (
          <IconButton
            label={refresh.label}
            aria-busy={refresh.data.isLoading}
            onClick={() => refresh.data.load()}
          >
            {refresh.data.isLoading ? <Spinner /> : <RefreshCw aria-hidden="true" />}
          </IconButton>
        )}
      </div>
    </header>
  );
}
