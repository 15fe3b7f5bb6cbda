import { createStore } from '../../engine/store';
import { useStore } from '../../shell/kit/useStore';

export interface CatalogBot {
  catalogBotId: string;
  slug: string;
  title: string;
  tagline: string;
  accessMode: 'open' | 'code_gated' | 'hidden_link_only';
  /** The service that asks for the confirmation, if one is needed. */
  provider: string;
  status: 'open' | 'locked' | 'pending_confirm' | 'unlocked' | 'active';
  botId: string | null;
  grantId: string | null;
}

export interface BotCatalog {
  /** Whether a request for the catalogue has finished. */
  probed: boolean;
  /** Whether private bots are offered to this account. */
  available: boolean;
  items: CatalogBot[];
}

export const emptyCatalog: BotCatalog = { probed: false, available: false, items: [] };

/** The private bots that the signed-in account can activate. */
export const botCatalog = createStore<BotCatalog>(emptyCatalog);

export const useBotCatalog = (): BotCatalog => useStore(botCatalog, (catalog) => catalog);

export const privateBotsNeedingCode = (items: CatalogBot[]): CatalogBot[] =>
  items.filter(
    ({ accessMode, status }) =>
      status === 'pending_confirm' || (accessMode === 'code_gated' && status === 'locked'),
  );

/**
 * Whether an access code can activate one of the bots. Otherwise every code belongs to an
 * invitation.
 */
export const hasLockedBots = (items: CatalogBot[]): boolean =>
  items.some(({ status }) => status === 'locked');

export const isActiveStatus = (status: CatalogBot['status']): boolean =>
  status === 'active' || status === 'unlocked';
