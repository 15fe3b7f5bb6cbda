import './BrandMark.css';

/** The product's paw, drawn in lines. */
export function BrandMark({ small = false }: { small?: boolean }) {
  return (
    <svg
      className={small ? 'brand-mark brand-mark--small' : 'brand-mark'}
      viewBox="-12 -12 24 24"
      aria-hidden="true"
    >
      <g transform="rotate(40) translate(0 -.6)">
        <path d="M-5.4 5.4C-5.4 2-2.9-.3 0-.3S5.4 2 5.4 5.4c0 2.4-1.9 3.4-3.4 2.8C.7 7.7-.7 7.7-2 8.2-3.5 8.8-5.4 7.8-5.4 5.4Z" />
        <circle cx="-7.1" cy="-2.5" r="1.8" />
        <circle cx="0" cy="-6.4" r="1.8" />
        <circle cx="7.1" cy="-2.5" r="1.8" />
      </g>
    </svg>
  );
}
