import type { HtmlArtifact } from '../../engine/records/types';

/** The height of the static page in pixels. The bot may set one within these limits. */
export const htmlCardHeight = ({ height = 240 }: Pick<HtmlArtifact, 'height'>): number =>
  Math.min(720, Math.max(160, height));
