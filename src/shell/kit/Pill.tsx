/*
 * Draws its children in a span whose class follows the tone: "success" gives `pill--success`, and
 * no tone gives `pill--neutral`.
 */
import type { ReactNode } from 'react';
import './Pill.css';

export type PillTone = 'neutral' | 'muted' | 'success' | 'warning' | 'danger' | 'brass';

export function Pill({ tone = 'neutral', children }: { tone?: PillTone; children: ReactNode }) {
  return <span className={`pill pill--${tone}`}>{children}</span>;
}
