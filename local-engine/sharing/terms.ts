import { collapseText } from '../../src/engine/migration/text';
import { asFields, type Fields, getText, Input } from '../base/http/input';
import type { Bot } from '../workspaces/bots/bots';
import { isLentModel } from '../workspaces/bots/lentModelId';
import { type ComputerTerms, readComputerTerms } from './computerTerms';
import { SharingError } from './sharingErrors';

const tiers = ['family_full', 'team_office', 'client_scoped', 'public_sealed'] as const;
const historyScopes = ['full_history', 'recent_50', 'profile_only', 'fresh_only'] as const;
const periods = ['weekly', 'monthly', 'total'] as const;

type HistoryScope = (typeof historyScopes)[number];
/** The client offers no daily budget. Only demos use it. */
export type Period = (typeof periods)[number] | 'daily';

interface NamedModel {
  id: string;
  label: string;
}

/** The owner's model account that answers the guests, and its models. */
export interface LentModel {
  instanceId: string;
  /** The model with which a guest starts. */
  model: string;
  models: NamedModel[];
  variant?: string | undefined;
  providerLabel: string;
  /** The group of AI providers to which the guests are limited, by the client's name for it. */
  family?: string | undefined;
}

/** One budget that all guests of an invite share. */
export interface Cap {
  unit: 'tokens' | 'usd';
  /** Null: no limit. */
  amount: number | null;
  period: Period;
  /** When the owner has used this percentage of their own quota, the guests pause. */
  stopPct: number | null;
  /** Usage before this time does not count, because the owner has renewed the budget since. */
  countsFrom?: number;
  /**
   * Set if the guest has the bot for good, but the owner's model only until this time. 0: the owner
   * has not agreed yet.
   */
  endsAt?: number;
}

export interface Terms {
  tier: (typeof tiers)[number];
  /** The name of the bot when it was lent. */
  name: string;
  sponsorName?: string | undefined;
  /** Absent if the guests use the engine's shared free model. */
  lent?: LentModel | undefined;
  cap: Cap;
  history: HistoryScope;
  hasLogs: boolean;
  hasKnowledge: boolean;
  hasFiles: boolean;
  computer: ComputerTerms | null;
  /**
   * How many days the invite is open, and how many days each guest keeps the bot after joining.
   * Null means no end.
   */
  days: number | null;
  seats: number;
  /** The guest must first confirm the invite in Telegram. Only tests use this. */
  needsTelegram?: true | undefined;
  /** Set if the bot was lent into a room or a demo. Such an invite is not shown to its owner. */
  within?: 'room' | 'demo';
  /**
   * Whether the bot's instructions may be sent to the host's model. `hostModel` explains who the
   * host is.
   */
  tellsHost?: boolean;
}

/** Lends a bot with its current model, but without the owner's chats, notes and files. */
export function getTermsWithoutMemory({ settings }: Bot, providerLabel: string) {
  const { instanceId, model, variant } = settings.modelSelection;
  return {
    name: settings.name,
    lent: { instanceId, model, models: [{ id: model, label: model }], variant, providerLabel },
    history: 'fresh_only',
    hasLogs: false,
    hasKnowledge: false,
    hasFiles: false,
  } satisfies Partial<Terms>;
}

const MAX_ID_LENGTH = 160;

function readCap(input: Input, isPool: boolean): Cap {
  const { invite_total_cap: total = null, sponsor_quota_stop_pct: stop = null } = input.fields;
  const amount = total ?? input.fields.cap_amount ?? null;
  const unit = input.optionalOneOf('cap_unit', ['tokens', 'usd']) ?? (isPool ? 'usd' : 'tokens');
  if (amount === null && unit === 'tokens') throw new SharingError('ERR_CAP_AMOUNT_REQUIRED');
  const min = unit === 'tokens' ? 1 : 0;
  const isAmount = typeof amount === 'number' && Number.isFinite(amount) && amount >= min;
  if (amount !== null && !isAmount) {
    const code = total === null ? 'ERR_INVALID_CAP_AMOUNT' : 'ERR_INVALID_INVITE_TOTAL_CAP';
    throw new SharingError(code);
  }
  const isStop = typeof stop === 'number' && stop >= 10 && stop <= 95;
  if (stop !== null && !isStop) throw new SharingError('ERR_INVALID_QUOTA_STOP_PCT');
  const period = input.optionalOneOf('cap_period', periods) ?? 'total';
  return { unit, amount, period, stopPct: stop };
}

function readLentModel(input: Input): LentModel {
  const text = (field: string) =>
    collapseText(input.optionalText(field, { max: MAX_ID_LENGTH }) ?? '') || undefined;
  const [instanceId, model] = [text('sponsor_instance_id'), text('allowed_model_id')];
  if (!instanceId || !model || isLentModel({ instanceId })) {
    throw new SharingError('ERR_MODEL_NOT_ALLOWED');
  }
  const modelLabel = text('model_label') ?? model;
  const others = input.has('allowed_models') ? input.texts('allowed_models') : [];
  const models = [...new Set([model, ...others])].map((id) => ({
    id,
    label: id === model ? modelLabel : id,
  }));
  const providerLabel = text('provider_label') ?? instanceId;
  const [variant, family] = [text('model_variant'), text('locked_provider')];
  return { instanceId, model, models, variant, providerLabel, family };
}

/**
 * Reads what the owner wants to lend. Older clients send some of it only in
 * `capability_overrides`.
 */
export function readTerms(input: Input): Terms {
  const overrides = asFields(input.fields.capability_overrides);
  const snapshot = asFields(input.fields.snapshot);
  const tier = input.oneOf('trust_tier', tiers);
  const isSealed = tier === 'public_sealed';
  const isPool = input.fields.routing_mode === 'managed_pool';
  const history = isSealed
    ? 'fresh_only'
    : (input.optionalOneOf('history_scope', historyScopes) ?? 'fresh_only');
  const isHistoryShared = history === 'full_history' || history === 'recent_50';
  const isOn = (fields: Fields, field: string) => fields[field] === true;
  return {
    tier,
    name: getText(snapshot, 'name').slice(0, 120),
    sponsorName: input.optionalText('sponsor_display_name', { max: 80 })?.trim(),
    lent: isPool ? undefined : readLentModel(input),
    cap: readCap(input, isPool),
    history,
    hasLogs: isHistoryShared && isOn(input.fields, 'include_action_logs'),
    hasKnowledge: !isSealed && isOn(input.fields, 'include_knowledge'),
    hasFiles: !isSealed && isOn(overrides, 'allow_shared_files'),
    computer:
      !isSealed && isOn(overrides, 'allow_owner_bridge')
        ? readComputerTerms(new Input(asFields(overrides.computer_scopes)))
        : null,
    days: input.optionalNumber('duration_days', 1, 3650) ?? null,
    seats: input.optionalNumber('max_redemptions', 1, 1000) ?? 1,
    ...(isOn(input.fields, 'requires_telegram_confirm') && { needsTelegram: true }),
  };
}
