import { LionMark } from './LionMark';

/** The product's tile where its name stands beside it. */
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
