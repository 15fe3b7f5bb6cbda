import { SPONSOR_DEFAULTS, type SponsorLimit } from '../limitSettings';
import { type ComputerScopeChoice, defaultGuestScopes, type SharePreset } from '../sharePresets';
import type { HistoryScope } from '../shareSettings';

/**
 * Who pays for the answers to guests: the owner's own AI subscription, or Tolva's shared pool,
 * which is billed in dollars.
 */
export type PaymentRoute = 'sponsor' | 'pool';

/** The texts of the showcase listing. */
export interface ListingTexts {
  tagline: string;
  useCase: string;
  request: string;
  result: string;
  price: string;
  website: string;
}

/** The state of the share sheet. */
export interface ShareForm {
  preset: SharePreset | null;
  tokens: SponsorLimit;
  /** As typed. Empty means no limit. */
  dollars: string;
  dollarPeriod: SharePreset['capPeriod'];
  /** 0 means no end date. */
  days: number;
  people: number;
  history: HistoryScope;
  hasLogs: boolean;
  hasKnowledge: boolean;
  sharesComputer: boolean;
  sharesFiles: boolean;
  /** Whether guests can connect their own computer. */
  allowsGuestComputer: boolean;
  isPublished: boolean;

  // Selecting a preset does not reset the following fields.
  /** Null until the owner selects it. */
  route: PaymentRoute | null;
  /** Empty to use the account and the model of the bot. */
  instanceId: string;
  modelId: string;
  allowsAllModels: boolean;
  /** The subscription whose state is shown. Empty means that of the selected account. */
  subscriptionId: string;
  sponsorName: string;
  computer: ComputerScopeChoice;
  listing: ListingTexts;
}

const defaultTokenLimit: SponsorLimit = { ...SPONSOR_DEFAULTS, customMillions: '' };

export const emptyForm: ShareForm = {
  preset: null,
  tokens: defaultTokenLimit,
  dollars: '',
  dollarPeriod: 'total',
  days: 30,
  people: 1,
  history: 'fresh_only',
  hasLogs: true,
  hasKnowledge: true,
  sharesComputer: false,
  sharesFiles: false,
  allowsGuestComputer: true,
  isPublished: false,
  route: null,
  instanceId: '',
  modelId: '',
  allowsAllModels: true,
  subscriptionId: '',
  sponsorName: '',
  computer: defaultGuestScopes(false),
  listing: { tagline: '', useCase: '', request: '', result: '', price: '', website: '' },
};

/** Guests of a public bot only get its answers, not its files, knowledge or history. */
export const isSealed = ({ preset }: Pick<ShareForm, 'preset'>): boolean =>
  preset?.id === 'public_sealed';

export function applyPreset(form: ShareForm, preset: SharePreset): ShareForm {
  const isOpen = !isSealed({ preset });
  return {
    ...form,
    preset,
    tokens: defaultTokenLimit,
    dollars: String(preset.capAmount ?? ''),
    dollarPeriod: preset.capPeriod,
    days: preset.days ?? 0,
    people: preset.people,
    history: preset.history,
    hasLogs: true,
    hasKnowledge: isOpen,
    sharesComputer: preset.ownerBridge,
    sharesFiles: preset.sharedFiles,
    allowsGuestComputer: isOpen,
    isPublished: false,
  };
}

/** Accepts amounts such as "10", "12.50" or "12,5". */
export const isDollars = (text: string): boolean => /^\d{1,7}(?:[.,]\d{1,2})?$/.test(text.trim());

/** Parses the typed amount. Null means no limit. */
export const parseDollars = (text: string): number | null =>
  text.trim() ? Number(text.trim().replace(',', '.')) : null;
