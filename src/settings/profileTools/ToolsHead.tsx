import type { ReactNode } from 'react';
import { RefreshButton } from '../../shell/kit/RefreshButton';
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
          <RefreshButton
            isIconOnly
            label={refresh.label}
            isLoading={refresh.data.isLoading}
            onRefresh={() => refresh.data.load()}
          />
        )}
      </div>
    </header>
  );
}
