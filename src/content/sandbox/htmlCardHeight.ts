import type { HtmlArtifact } from '../../engine/records/types';

/** How high the page in a card is before it runs; its bot may wish for a height. */
export const htmlCardHeight = ({ height = 240 }: Pick<HtmlArtifact, 'height'>): number =>
  Math.min(720, Math.max(160, height));
