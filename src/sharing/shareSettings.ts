/*
 * Turns the owner's choices into the snake_case fields of a share request. buildShareSettings
 * works out the history and log flags, takes the account and history fields from sponsorshipBody,
 * and puts the fields of the route and the contents on top. Both functions ask isHistoryShared
 * whether old chats go along, so their flags agree. The sponsor's name is trimmed by the same rule
 * in a request and in the device storage.
 */
import { deviceStorage } from '../engine/deviceStorage';
import { lockedProviderFor } from './providerNames';
import type { SponsorModelChoice } from './shareModel';

/**
 * This file creates the parts of a share request that say who pays for the guests and what is
 * shared.
 */

export type HistoryScope = 'full_history' | 'profile_only' | 'fresh_only' | 'recent_50';

const SPONSOR_NAME_KEY = 'tolva_seq73_sponsor_name';
const trimName = (name: string) => name.trim().slice(0, 80);

export const isHistoryShared = (scope: HistoryScope): boolean =>
  scope === 'full_history' || scope === 'recent_50';
/**
 * The choice has two values and the scope has four, so converting there and back can lose detail:
 * profile_only becomes 'clean' and returns as fresh_only.
 */
export const historyChoiceOf = (scope: HistoryScope): 'with_history' | 'clean' =>
  scope === 'full_history' ? 'with_history' : 'clean';
export const historyScopeOf = (choice: 'with_history' | 'clean'): HistoryScope =>
  choice === 'with_history' ? 'full_history' : 'fresh_only';

export function sponsorshipBody(
  choice: SponsorModelChoice | null,
  history: HistoryScope,
  sponsorName: string,
) {
  const name = trimName(sponsorName);
  const isShared = isHistoryShared(history);
  // Spreading a falsy value adds no keys. Without a model id, the whole account block is therefore
  // absent, including routing_mode, and a blank name leaves no sponsor_display_name.
  return {
    ...(choice?.modelId && {
      sponsor_instance_id: choice.instanceId,
      allowed_model_id: choice.modelId,
      allowed_models: choice.allowedModels.map(({ id }) => id),
      provider_label: choice.providerLabel,
      model_label: choice.modelLabel,
      routing_mode: 'sponsor_subscription',
      ...(choice.allowedEfforts.length > 0 && { allowed_efforts: choice.allowedEfforts }),
    }),
    ...(name && { sponsor_display_name: name }),
    history_scope: history,
    share_history: isShared,
    ...(isShared && { history_consent_v2: true }),
  };
}

interface ShareSettings {
  /** Who pays: the owner's own subscription, or the product's shared pool. */
  route: 'sponsor' | 'pool';
  choice: SponsorModelChoice | null;
  history: HistoryScope;
  logs: boolean;
  knowledge: boolean;
  sponsorName: string;
  variant?: string | undefined;
}

export function buildShareSettings(settings: ShareSettings) {
  const { route, choice, history, knowledge, sponsorName, variant } = settings;
  const isShared = isHistoryShared(history);
  // Action logs are shared only along with the history: if logs is true but the scope is
  // fresh_only, the result is false.
  const logs = isShared && settings.logs;
  const contents = {
    include_history: isShared,
    include_action_logs: logs,
    include_knowledge: knowledge,
    share_contents_v3: {
      subscription: route === 'sponsor',
      history_scope: history,
      action_logs: logs,
      knowledge,
    },
  };
  if (route === 'pool') {
    // Passing null keeps the owner's account and models out of a pool request, even if a choice is
    // still selected.
    const body = sponsorshipBody(null, history, sponsorName);
    return { ...body, routing_mode: 'managed_pool', ...contents };
  }
  const family = choice?.modelId && lockedProviderFor(choice.instanceId);
  return {
    ...sponsorshipBody(choice, history, sponsorName),
    ...(family && { locked_provider: family }),
    ...(choice?.modelId && variant && { model_variant: variant }),
    ...contents,
  };
}

/** Stores the name for the next share. */
export function saveSponsorName(name: string): void {
  // A name that is blank after trimming deletes the stored one.
  const trimmed = trimName(name);
  if (trimmed) deviceStorage.write(SPONSOR_NAME_KEY, trimmed);
  else deviceStorage.remove(SPONSOR_NAME_KEY);
}
