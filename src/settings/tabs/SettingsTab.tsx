import type { ReactNode } from 'react';
import './SettingsTab.css';

/** The frame of an everyday page: its parts, one below the other. */
export function SettingsTab({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="settings-tab" role="tabpanel" aria-label={label}>
      {children}
    </div>
  );
}
