import { LionMark } from './LionMark';

/** The lion logo beside the product's name. */
export function LionLockup({ height = 34 }: { height?: number }) {
  return (
    <span className="tolva-lockup83 tolva-lion-lockup" data-brand-lockup="lion">
      <LionMark variant="bare" size={height} />
      <strong>Tolva</strong>
    </span>
  );
}
