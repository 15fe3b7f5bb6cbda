import { isPracticeInstance } from '../../engine/records/isInstanceReady';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import {
  isFreePoolInstance,
  shareableInstances,
  withoutFreePool,
} from '../../engine/records/shareableInstances';
import type { Bot } from '../../engine/records/types';
import { buildLimitBody } from '../limitSettings';
import {
  isSelectionUnavailable,
  modelChoicesFor,
  ownAccountOption,
  resolveShareModel,
  type ShareModelResolution,
} from '../shareModel';
import { buildShareSettings, type HistoryScope } from '../shareSettings';
import { isDollars, isSealed, type PaymentRoute, parseDollars, type ShareForm } from './shareForm';
import type { PayingAccounts } from './useSubscriptions';

interface Account {
  id: string;
  label: string;
}

/**
 * What follows from the form and the available model accounts: who pays, which model answers, and
 * what is still missing.
 */
export interface SharePlan extends ShareModelResolution {
  route: PaymentRoute;
  hasPool: boolean;
  /** The accounts that can pay for guests. */
  accounts: Account[];
  /** The bot's own account, if `accounts` does not contain it. */
  unlisted: Account | null;
  /** The name of the bot's own account. */
  botAccount: string | undefined;
  /** The models of the selected account. */
  models: { id: string; label: string }[];
  /** What the owner has selected that is no longer available. */
  missing: 'choice' | 'account' | 'model' | null;
  history: HistoryScope;
  /** Null if the typed amount is invalid. */
  limit: ReturnType<typeof buildLimitBody>;
  settings: ReturnType<typeof buildShareSettings>;
  canCreate: boolean;
}

/** The props of each step of the share sheet. */
export interface SheetPartProps {
  botId: string;
  form: ShareForm;
  plan: SharePlan;
  payingAccounts: PayingAccounts;
  change: (fields: Partial<ShareForm>) => void;
}

/**
 * Returns the translation key of the reason why no model can answer the guests, or null if one
 * can.
 */
export function findMissingModelReason({
  route,
  choice,
  missing,
  hasPool,
}: Pick<SharePlan, 'route' | 'choice' | 'missing' | 'hasPool'>): string | null {
  if (route === 'pool') return null;
  if (!choice?.modelId) {
    return missing === 'choice' && hasPool ? 'seq81.sub_lost_pick' : 'seq73.no_model_block';
  }
  if (missing === 'account') return 'seq73.instance_lost';
  return missing === 'model' ? 'seq73.model_lost' : null;
}

type ShareableBot = Pick<Bot, 'modelSelection' | 'legacyEngineSeq81' | 'legacyModelSeq81'>;

export function buildSharePlan(
  form: ShareForm,
  bot: ShareableBot | null,
  instances: ProviderInstance[],
): SharePlan {
  const { instanceId, modelId, allowsAllModels, tokens, dollars, listing } = form;
  const ownAccounts = withoutFreePool(shareableInstances(instances));
  const hasPool = instances.some(
    (one) => isFreePoolInstance(one.instanceId, instances) && !isPracticeInstance(one),
  );
  const resolution = resolveShareModel({
    bot,
    instances,
    instanceId,
    modelId,
    allowAll: allowsAllModels,
  });
  const { choice, source, botModel, variant } = resolution;
  const defaultRoute = (source === 'bot_pool' || !choice) && !instanceId ? 'pool' : 'sponsor';
  const route = hasPool ? (form.route ?? defaultRoute) : 'sponsor';
  const unlisted = ownAccountOption(botModel, ownAccounts, instances);

  const findMissing = (): SharePlan['missing'] => {
    if (route === 'pool') return null;
    if (!choice) return instanceId || form.route === 'sponsor' ? 'choice' : null;
    const isUnlisted = instanceId === unlisted?.instanceId;
    if (!isUnlisted && isSelectionUnavailable(instances, instanceId)) return 'account';
    return !allowsAllModels && modelId && choice.modelId !== modelId ? 'model' : null;
  };
  const missing = findMissing();
  const history = isSealed(form) ? 'fresh_only' : form.history;
  const pool = { cap: parseDollars(dollars), period: form.dollarPeriod };
  const limit =
    route === 'pool' && dollars.trim() && !isDollars(dollars)
      ? null
      : buildLimitBody(route, tokens, pool);
  const isListingComplete =
    !form.isPublished || Boolean(listing.tagline.trim() && listing.useCase.trim());
  const plan = {
    ...resolution,
    route,
    hasPool,
    accounts: ownAccounts.map((one) => ({
      id: one.instanceId,
      label: one.displayName || one.instanceId,
    })),
    unlisted: unlisted && { id: unlisted.instanceId, label: unlisted.label },
    botAccount: instances.find((one) => one.instanceId === botModel?.instanceId)?.displayName,
    models: modelChoicesFor(choice?.instanceId, ownAccounts, botModel),
    missing,
    history,
    limit,
    settings: buildShareSettings({
      route,
      choice,
      history,
      logs: form.hasLogs,
      knowledge: form.hasKnowledge && !isSealed(form),
      sponsorName: form.sponsorName,
      variant,
    }),
  };
  const canAnswer = findMissingModelReason(plan) === null;
  return {
    ...plan,
    canCreate: form.preset !== null && canAnswer && limit !== null && isListingComplete,
  };
}
