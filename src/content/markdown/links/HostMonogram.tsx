/*
 * Shows the letter and hue that hostMonogram derives from a host, as decoration that screen
 * readers skip.
 */
import type { CSSProperties } from 'react';
import { hostMonogram } from './hosts';
import './HostMonogram.css';

export function HostMonogram({ host }: { host: string }) {
  const { letter, hue } = hostMonogram(host);
  return (
    <span
      className="source-mono-seq59"
      aria-hidden="true"
      style={{ '--mono-hue': hue } as CSSProperties}
    >
      {letter}
    </span>
  );
}
