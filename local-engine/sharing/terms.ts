import { asFields, type Fields, Input, textIn } from '../base/http/input';
import { isLentModel } from '../homes/bots/lentModel';
import { type ComputerTerms, readComputerTerms } from './computerTerms';
import { SharingRefusal } from './refusals';

const tiers = ['family_full', 'team_office', 'client_scoped', 'public_sealed'] as const;
const historyScopes = ['full_history', 'recent_50', 'profile_only', 'fresh_only'] as const;
const periods = ['weekly', 'monthly', 'total'] as const;

type HistoryScope = (typeof historyScopes)[number];
/** Pages offer no budget for a day. */
export type Period = (typeof periods)[number] | 'daily';

interface NamedModel {
  id: string;
  label: string;
}

/** Which account of the owner answers the guests, and with which of its models. */
export interface LentModel {
  instanceId: string;
  /** With what a guest begins. */
  model: string;
  models: NamedModel[];
  variant?: string | undefined;
  providerLabel: string;
  /** The family of makers with which the guests stay, as the client names it. */
  family?: string | undefined;
}

/** One budget for all guests of an invitation. */
export interface Cap {
  unit: 'tokens' | 'usd';
  /** Null: no limit. */
  amount: number | null;
  period: Period;
  /** At how many percent of the owner's own quota the guests pause. */
  stopPct: number | null;
  /** What was used before the owner gave the whole budget once more. */
  countsFrom?: number;
}

/** All that an invitation lends. */
export interface Terms {
  tier: (typeof tiers)[number];
  /** The name of the bot when it was lent. */
  name: string;
  sponsorName?: string | undefined;
  /** Absent on the shared pool. */
  lent?: LentModel | undefined;
  cap: Cap;
  history: HistoryScope;
  hasLogs: boolean;
  hasKnowledge: boolean;
  hasFiles: boolean;
  /** What the guests may do on the owner's computer, if anything. */
  computer: ComputerTerms | null;
  /** For how many days a guest has the bot; null: for good. */
  days: number | null;
  seats: number;
  /** Somebody has to say yes in Telegram first, which only tests play. */
  needsTelegram?: true | undefined;
  /** It is lent into a home to which nobody signs in, and stands in no list of its owner. */
  within?: 'room' | 'demo';
  /** The model of the host, too, may read what the bot was told. */
  tellsHost?: boolean;
}

const LONGEST_ID = 160;

function readCap(input: Input, isPool: boolean): Cap {
  const { invite_total_cap: total = null, sponsor_quota_stop_pct: stop = null } = input.fields;
  const amount = total ?? input.fields.cap_amount ?? null;
  const unit = input.optionalOneOf('cap_unit', ['tokens', 'usd']) ?? (isPool ? 'usd' : 'tokens');
  if (amount === null && unit === 'tokens') throw new SharingRefusal('ERR_CAP_AMOUNT_REQUIRED');
  const least = unit === 'tokens' ? 1 : 0;
  const isAmount = typeof amount === 'number' && Number.isFinite(amount) && amount >= least;
  if (amount !== null && !isAmount) {
    const code = total === null ? 'ERR_INVALID_CAP_AMOUNT' : 'ERR_INVALID_INVITE_TOTAL_CAP';
    throw new SharingRefusal(code);
  }
  const isStop = typeof stop === 'number' && stop >= 10 && stop <= 95;
  if (stop !== null && !isStop) throw new SharingRefusal('ERR_INVALID_QUOTA_STOP_PCT');
  const period = input.optionalOneOf('cap_period', periods) ?? 'total';
  return { unit, amount, period, stopPct: stop };
}

function readLentModel(input: Input): LentModel {
  const text = (field: string) => input.optionalText(field, { max: LONGEST_ID })?.trim();
  const [instanceId, model] = [text('sponsor_instance_id'), text('allowed_model_id')];
  if (!instanceId || !model || isLentModel({ instanceId })) {
    throw new SharingRefusal('ERR_MODEL_NOT_ALLOWED');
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

/** Reads what the owner wants to lend. Older pages say some of it in `capability_overrides` alone. */
export function readTerms(input: Input): Terms {
  const more = asFields(input.fields.capability_overrides);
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
    name: textIn(snapshot, 'name').slice(0, 120),
    sponsorName: input.optionalText('sponsor_display_name', { max: 80 })?.trim(),
    lent: isPool ? undefined : readLentModel(input),
    cap: readCap(input, isPool),
    history,
    hasLogs: isHistoryShared && isOn(input.fields, 'include_action_logs'),
    hasKnowledge: !isSealed && isOn(input.fields, 'include_knowledge'),
    hasFiles: !isSealed && isOn(more, 'allow_shared_files'),
    computer:
      !isSealed && isOn(more, 'allow_owner_bridge')
        ? readComputerTerms(new Input(asFields(more.computer_scopes)))
        : null,
    days: input.optionalNumber('duration_days', 1, 3650) ?? null,
    seats: input.optionalNumber('max_redemptions', 1, 1000) ?? 1,
    ...(isOn(input.fields, 'requires_telegram_confirm') && { needsTelegram: true }),
  };
}
