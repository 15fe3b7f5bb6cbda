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
import { isDollars, isSealed, parseDollars, type Route, type ShareForm } from './shareForm';
import type { PayingAccounts } from './useSubscriptions';

interface Account {
  id: string;
  label: string;
}

/** What the owner's wishes come to with the accounts that are there. */
export interface SharePlan extends ShareModelResolution {
  route: Route;
  hasPool: boolean;
  /** The accounts that can pay for guests. */
  accounts: Account[];
  /** The account of the bot itself, where it stands in no list. */
  unlisted: Account | null;
  /** The name of the bot's own account. */
  botAccount: string | undefined;
  /** The models of the chosen account. */
  models: { id: string; label: string }[];
  /** What the owner had chosen and is no longer there. */
  lost: 'choice' | 'account' | 'model' | null;
  history: HistoryScope;
  /** Null while what was typed is no amount. */
  limit: ReturnType<typeof buildLimitBody>;
  settings: ReturnType<typeof buildShareSettings>;
  canCreate: boolean;
}

/** What each part of the share sheet draws and changes. */
export interface SheetPartProps {
  form: ShareForm;
  plan: SharePlan;
  paying: PayingAccounts;
  change: (fields: Partial<ShareForm>) => void;
}

/** Why nobody could answer the guests, as the key of its text; null where somebody can. */
export function findObstacle({
  route,
  choice,
  lost,
  hasPool,
}: Pick<SharePlan, 'route' | 'choice' | 'lost' | 'hasPool'>): string | null {
  if (route === 'pool') return null;
  if (!choice?.modelId) {
    return lost === 'choice' && hasPool ? 'seq81.sub_lost_pick' : 'seq73.no_model_block';
  }
  if (lost === 'account') return 'seq73.instance_lost';
  return lost === 'model' ? 'seq73.model_lost' : null;
}

type ShareableBot = Pick<Bot, 'modelSelection' | 'legacyEngineSeq81' | 'legacyModelSeq81'>;

export function planShare(
  form: ShareForm,
  bot: ShareableBot | null,
  instances: ProviderInstance[],
): SharePlan {
  const { instanceId, modelId, allowsAll, tokens, dollars, listing } = form;
  const own = withoutFreePool(shareableInstances(instances));
  const hasPool = instances.some(
    (one) => isFreePoolInstance(one.instanceId, instances) && !isPracticeInstance(one),
  );
  const resolution = resolveShareModel({
    bot,
    instances,
    instanceId,
    modelId,
    allowAll: allowsAll,
  });
  const { choice, source, botModel, variant } = resolution;
  const usual = (source === 'bot_pool' || !choice) && !instanceId ? 'pool' : 'sponsor';
  const route = hasPool ? (form.route ?? usual) : 'sponsor';
  const unlisted = ownAccountOption(botModel, own, instances);

  const findLost = (): SharePlan['lost'] => {
    if (route === 'pool') return null;
    if (!choice) return instanceId || form.route === 'sponsor' ? 'choice' : null;
    const isUnlisted = instanceId === unlisted?.instanceId;
    if (!isUnlisted && isSelectionUnavailable(instances, instanceId)) return 'account';
    return !allowsAll && modelId && choice.modelId !== modelId ? 'model' : null;
  };
  const lost = findLost();
  const history = isSealed(form) ? 'fresh_only' : form.history;
  const pool = { cap: parseDollars(dollars), period: form.dollarPeriod };
  const limit =
    route === 'pool' && dollars.trim() && !isDollars(dollars)
      ? null
      : buildLimitBody(route, tokens, pool);
  const isListed = !form.isPublished || Boolean(listing.tagline.trim() && listing.useCase.trim());
  const plan = {
    ...resolution,
    route,
    hasPool,
    accounts: own.map((one) => ({
      id: one.instanceId,
      label: one.displayName || one.instanceId,
    })),
    unlisted: unlisted && { id: unlisted.instanceId, label: unlisted.label },
    botAccount: instances.find((one) => one.instanceId === botModel?.instanceId)?.displayName,
    models: modelChoicesFor(choice?.instanceId, own, botModel),
    lost,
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
  const canAnswer = findObstacle(plan) === null;
  return {
    ...plan,
    canCreate: form.preset !== null && canAnswer && limit !== null && isListed,
  };
}
