/*
 * Draws a round badge: a disc with a diagonal gradient of the bot's colour, a thin ring and the
 * emblem of the role. RoleEmblem decides whether the colour is light, derives three paints from
 * that and passes them to the function that the role selects. Those functions return bare shapes
 * and rely on the surrounding group for stroke, width, round line ends and the absence of a fill.
 * The table is typed over RoleId, so a role added to the catalogue does not compile without an
 * emblem.
 */
import type { ReactNode } from 'react';
import type { RoleId } from '../looks/catalogue';
import { ink as dark, darken, isLightColor, lighten } from './palette';

interface EmblemColors {
  /**
   * Equals the stroke of the surrounding group, so shapes need it only as a fill.
   */
  ink: string;
  /**
   * A translucent ink for secondary parts, which lets the gradient show through.
   */
  soft: string;
  /**
   * For details on top of shapes filled with ink, such as the tick on the shield.
   */
  accent: string;
}

/** The default stroke width is 4. */
const emblems: Record<RoleId, (inks: EmblemColors) => ReactNode> = {
  // A crown.
  'ceo-strategist': ({ ink }) => (
    <path d="M28 62L23 36L37 46L50 28L63 46L77 36L72 62ZM29 72H71" fill={ink} strokeWidth="4" />
  ),
  // A compass.
  'exec-advisor': ({ ink, soft, accent }) => (
    <>
      <circle cx="50" cy="50" r="25" stroke={soft} />
      <path d="M27 50L50 44L73 50L50 56Z" fill={soft} stroke="none" />
      <path d="M50 27L56 50L50 73L44 50Z" fill={ink} stroke="none" />
      <circle cx="50" cy="50" r="3.5" fill={accent} stroke="none" />
    </>
  ),
  // A shield.
  'legal-counsel': ({ ink, accent }) => (
    <>
      <path d="M50 24L71 32V49C71 62 62 71 50 77C38 71 29 62 29 49V32Z" fill={ink} />
      <path d="M40 50L47.5 57.5L61 43" stroke={accent} strokeWidth="5" />
    </>
  ),
  // Columns.
  'creative-architect': ({ ink }) => (
    <>
      <path d="M26 39L50 25L74 39Z" fill={ink} />
      <path d="M34 47V65M50 47V65M66 47V65M27 73H73" strokeWidth="5.5" />
    </>
  ),
  // A diamond.
  'finance-analyst': ({ ink, accent }) => (
    <>
      <path d="M35 29H65L77 44L50 75L23 44Z" fill={ink} />
      <path d="M25 44H75M40 44L50 72L60 44L50 30Z" stroke={accent} strokeWidth="2.5" />
    </>
  ),
  // A wing of folded paper.
  'travel-concierge': ({ ink, accent }) => (
    <>
      <path d="M23 48L77 25L62 73L47 58Z" fill={ink} />
      <path d="M47 58L76 26M47 58L45.5 73L53.5 64.5" stroke={accent} strokeWidth="2.5" />
    </>
  ),
  // An orbit.
  'tech-founder': ({ ink, soft }) => (
    <>
      <ellipse cx="50" cy="50" rx="29" ry="12" stroke={soft} transform="rotate(-28 50 50)" />
      <circle cx="50" cy="50" r="10" fill={ink} stroke="none" />
      <circle cx="75" cy="36.5" r="4.5" fill={ink} stroke="none" />
    </>
  ),
  // A knight.
  'creative-director': ({ ink, accent }) => (
    <>
      <path
        d="M35 73C35 60 45 56 46 47C41 51 36 53 32 52C29 51 28 47 30 44C35 38 38 32 44 28L47 22L53 27C66 30 72 43 69 73Z"
        fill={ink}
        strokeWidth="2"
      />
      <circle cx="47.5" cy="36.5" r="2.6" fill={accent} stroke="none" />
    </>
  ),
  // A spark.
  'chief-of-staff': ({ ink }) => (
    <path d="M50 23Q53.5 46.5 77 50Q53.5 53.5 50 77Q46.5 53.5 23 50Q46.5 46.5 50 23Z" fill={ink} />
  ),
  // Scales.
  'board-investor': ({ ink, soft }) => (
    <>
      <path d="M50 26V73M38 74H62M28 34H72" />
      <path d="M30 35L22 54M30 35L38 54M70 35L62 54M70 35L78 54" stroke={soft} strokeWidth="2.5" />
      <path d="M20 54H40A10 9 0 0 1 20 54ZM60 54H80A10 9 0 0 1 60 54Z" fill={ink} stroke="none" />
    </>
  ),
  // A lens.
  researcher: ({ ink, soft }) => (
    <>
      <circle cx="50" cy="50" r="26" />
      <path d="M50 38L60.4 44V56L50 62L39.6 56V44Z" fill={ink} stroke="none" />
      <path
        d="M50 38V27M60.4 44L70 38.5M60.4 56L70 61.5M50 62V73M39.6 56L30 61.5M39.6 44L30 38.5"
        stroke={soft}
        strokeWidth="2.5"
      />
    </>
  ),
  // Rings.
  'digital-twin': () => (
    <g strokeWidth="5.5">
      <circle cx="40" cy="50" r="15" />
      <circle cx="60" cy="50" r="15" />
    </g>
  ),
};

interface RoleEmblemProps {
  role: RoleId;
  color: string;
  /** Makes the ids of the gradients unique on the page. */
  id: string;
}

/**
 * `id` has to be unique because `url(#id)` resolves to the first match in the document, so a
 * shared id would give one emblem the gradient of another.
 */
export function RoleEmblem({ role, color, id }: RoleEmblemProps) {
  // Of the catalogue colours, only white and yellow count as light. Yellow #F6D34A has a weighted
  // brightness of about 205.9, just above the limit of 200, while amber #F3A23A has about 174.4.
  const isLight = isLightColor(color);
  const ink = isLight ? dark : '#ffffff';
  // 29,27,34 is the dark ink #1d1b22 in decimal, here and in the ring below, so a change of that
  // ink has to be repeated in both. On darker colours the accent is the bot's own colour, which
  // makes details look cut out of the white shape.
  const colors: EmblemColors = {
    ink,
    soft: isLight ? 'rgba(29,27,34,.55)' : 'rgba(255,255,255,.62)',
    accent: isLight ? '#ffffff' : color,
  };
  // Light colours are mixed less in both directions, which keeps their gradient gentle: #F4F4F5
  // runs from #f6f6f7 to #cdcdce.
  return (
    <>
      <linearGradient id={id} x1="0" y1="0" x2="1" y2="1">
        <stop stopColor={lighten(color, isLight ? 0.2 : 0.28)} />
        <stop offset="0.55" stopColor={color} />
        <stop offset="1" stopColor={darken(color, isLight ? 0.16 : 0.34)} />
      </linearGradient>
      <circle cx="50" cy="50" r="49" fill={`url(#${id})`} />
      <circle
        cx="50"
        cy="50"
        r="44.5"
        fill="none"
        stroke={isLight ? 'rgba(29,27,34,.18)' : 'rgba(255,255,255,.28)'}
        strokeWidth="1.2"
      />
      <g fill="none" stroke={ink} strokeWidth="4" strokeLinecap="round" strokeLinejoin="round">
        {emblems[role](colors)}
      </g>
    </>
  );
}
