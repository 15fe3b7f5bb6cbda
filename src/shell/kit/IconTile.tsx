import type { ReactNode } from 'react';
import './IconTile.css';

/** A coloured square behind an icon. */
export function IconTile({ color, children }: { color: string; children: ReactNode }) {
  return (
    <span className="icon-tile" style={{ background: color }} aria-hidden="true">
      {children}
    </span>
  );
}
