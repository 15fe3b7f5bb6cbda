/*
 * Builds a locked catalogue bot for tests, in which the given fields override the defaults.
 */
import type { CatalogBot } from '../botCatalog';

export const makeCatalogBot = (fields: Partial<CatalogBot> = {}): CatalogBot => ({
  catalogBotId: 'tax',
  slug: 'tax',
  title: 'Tax assistant',
  tagline: '',
  accessMode: 'code_gated',
  provider: 'tolva',
  status: 'locked',
  botId: null,
  grantId: null,
  ...fields,
});
