import type { ReactNode } from 'react';
import './SettingsTab.css';

/** The layout of a simple settings page. */
export function SettingsTab({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="settings-tab" role="tabpanel" aria-label={label}>
      {children}
    </div>
  );
}
