import type { ReactNode } from 'react';
import { Pill, type PillTone } from '../../shell/kit/Pill';
import './Chip.css';

const styles = {
  plain: ['', 'neutral'],
  ok: ['seq83-chip--ok', 'success'],
  muted: ['seq83-chip--muted', 'muted'],
  newer: ['seq87-chip--newer', 'warning'],
  pick: ['seq87-chip--pick', 'brass'],
} as const satisfies Record<string, readonly [className: string, tone: PillTone]>;
export type ChipLook = keyof typeof styles;

interface ChipProps {
  look?: ChipLook;
  children: ReactNode;
  'data-seq83-conn-state'?: 'on';
}

/** A small label in the import lists. */
export function Chip({ look = 'plain', children, ...attributes }: ChipProps) {
  const [className, tone] = styles[look];
  return (
    <span className={`seq83-chip ${className}`.trim()} {...attributes}>
      <Pill tone={tone}>{children}</Pill>
    </span>
  );
}
