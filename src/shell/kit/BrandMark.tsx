import { LionMark } from './LionMark';

/** The logo tile for places that also show the product's name. */
export function BrandMark({ small = false }: { small?: boolean }) {
  return (
    <span
      className={`brand-mark brand-mark--lion${small ? ' brand-mark--small' : ''}`}
      data-brand-mark="lion"
      aria-hidden="true"
    >
      <LionMark size="100%" />
    </span>
  );
}
