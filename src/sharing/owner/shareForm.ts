import { SPONSOR_DEFAULTS, type SponsorLimit } from '../limitSettings';
import { type ComputerScopeChoice, defaultGuestScopes, type SharePreset } from '../presets';
import type { HistoryScope } from '../shareSettings';

/** Who pays for the guests: the owner's own subscription, or the product's shared pool. */
export type Route = 'sponsor' | 'pool';

/** How the bot presents itself in the showcase. */
export interface ListingTexts {
  tagline: string;
  useCase: string;
  request: string;
  result: string;
  price: string;
  website: string;
}

/** What the owner has set so far in the share sheet. */
export interface ShareForm {
  preset: SharePreset | null;
  tokens: SponsorLimit;
  /** As typed; empty for no limit. */
  dollars: string;
  dollarPeriod: SharePreset['capPeriod'];
  /** 0 is no end date. */
  days: number;
  people: number;
  history: HistoryScope;
  hasLogs: boolean;
  hasKnowledge: boolean;
  opensComputer: boolean;
  sharesFiles: boolean;
  /** Whether guests may connect a computer of their own. */
  takesTheirMac: boolean;
  isPublished: boolean;

  // No choice of a preset changes what follows.
  /** Null until the owner chooses. */
  route: Route | null;
  /** Empty for the account and the model of the bot. */
  instanceId: string;
  modelId: string;
  allowsAll: boolean;
  /** The account whose subscription the owner looks at; empty for that of the choice. */
  subscriptionId: string;
  sponsorName: string;
  computer: ComputerScopeChoice;
  listing: ListingTexts;
}

const usualTokens: SponsorLimit = { ...SPONSOR_DEFAULTS, customMillions: '' };

export const emptyForm: ShareForm = {
  preset: null,
  tokens: usualTokens,
  dollars: '',
  dollarPeriod: 'total',
  days: 30,
  people: 1,
  history: 'fresh_only',
  hasLogs: true,
  hasKnowledge: true,
  opensComputer: false,
  sharesFiles: false,
  takesTheirMac: true,
  isPublished: false,
  route: null,
  instanceId: '',
  modelId: '',
  allowsAll: true,
  subscriptionId: '',
  sponsorName: '',
  computer: defaultGuestScopes(false),
  listing: { tagline: '', useCase: '', request: '', result: '', price: '', website: '' },
};

/** A bot for everybody gives away nothing but its answers. */
export const isSealed = ({ preset }: Pick<ShareForm, 'preset'>): boolean =>
  preset?.id === 'public_sealed';

export function applyPreset(form: ShareForm, preset: SharePreset): ShareForm {
  const isOpen = !isSealed({ preset });
  return {
    ...form,
    preset,
    tokens: usualTokens,
    dollars: String(preset.capAmount ?? ''),
    dollarPeriod: preset.capPeriod,
    days: preset.days ?? 0,
    people: preset.people,
    history: preset.history,
    hasLogs: true,
    hasKnowledge: isOpen,
    opensComputer: preset.ownerBridge,
    sharesFiles: preset.sharedFiles,
    takesTheirMac: isOpen,
    isPublished: false,
  };
}

/** The amounts that can be typed as a budget: "10", "12.50" or "12,5". */
export const isDollars = (text: string): boolean => /^\d{1,7}(?:[.,]\d{1,2})?$/.test(text.trim());

/** Null is no limit. */
export const parseDollars = (text: string): number | null =>
  text.trim() ? Number(text.trim().replace(',', '.')) : null;
