/*
 * Turns the share form, and the plan derived from it, into plain request objects without sending
 * them. The invite takes tier, people and days from the form but limit and settings from the plan,
 * so both must describe the same state of the form. The settings go to the top level and into the
 * capability overrides, and parts of them into the snapshot.
 */
import { ALWAYS_CLOSED, MAX_LENT_APPS, MAX_LENT_FOLDERS } from '../../engine/lentComputer';
import { addUrlScheme } from '../../shell/kit/addUrlScheme';
import type { ComputerScopeChoice } from '../sharePresets';
import { isSealed, type ShareForm } from './shareForm';
import type { SharePlan } from './sharePlan';

/** Builds the requests that share a bot. */

export const buildComputerScopes = (choice: ComputerScopeChoice) => {
  // The lists are emptied when their switch is off, even if the form still holds entries, and are
  // cut to the maximum length otherwise.
  const { files, browser, apps, localAi, approval } = choice;
  return {
    version: 1,
    files: {
      enabled: files.on,
      access: files.mode,
      folders: files.on ? files.folders.slice(0, MAX_LENT_FOLDERS) : [],
    },
    browser: { enabled: browser.on, mode: browser.mode },
    apps: {
      enabled: apps.on,
      allowed: apps.on ? apps.allowed.slice(0, MAX_LENT_APPS) : [],
      free_terminal: false,
    },
    local_ai_subscriptions: { enabled: localAi.on },
    approval_mode: approval === 'trusted' ? 'trusted' : 'ask_before_changes',
    always_closed: ALWAYS_CLOSED,
  };
};

export interface SharedBot {
  id: string;
  name: string;
}

/**
 * The settings are spread after `allow_recipient_bridge`, so an equal key in them would win. A
 * sealed share gets the publish flag instead of the computer and file permissions, whatever the
 * form holds for those.
 */
function buildOverrides(form: ShareForm, { settings }: SharePlan) {
  const { sharesComputer, sharesFiles, allowsGuestComputer, isPublished, computer } = form;
  return {
    allow_recipient_bridge: allowsGuestComputer,
    ...settings,
    ...(isSealed(form)
      ? { publish_to_marketplace: isPublished }
      : {
          allow_owner_bridge: sharesComputer,
          allow_shared_files: sharesFiles,
          ...(sharesComputer && { computer_scopes: buildComputerScopes(computer) }),
        }),
  };
}

/**
 * Builds the request that creates an invite. Returns null while the tier or a valid limit is
 * missing.
 */
export function buildInvite(bot: SharedBot, form: ShareForm, plan: SharePlan) {
  const { preset, people, days } = form;
  const { route, limit, settings } = plan;
  // A limit without a cap is an object whose amount is null, so it passes; the limit itself is
  // null only for an invalid amount.
  if (!preset || !limit) return null;
  return {
    sponsor_bot_id: bot.id,
    invite_type: 'sponsored_bot',
    trust_tier: preset.id,
    target_harness_kind: preset.harness,
    ...limit,
    max_redemptions: people,
    ...(days > 0 ? { duration_days: days } : { expires_at: null }),
    use_deeplink_token: true,
    capability_overrides: buildOverrides(form, plan),
    snapshot: {
      name: bot.name,
      include_action_logs: settings.include_action_logs,
      include_knowledge: settings.include_knowledge,
      share_contents_v3: settings.share_contents_v3,
    },
    ...settings,
    ...(route === 'sponsor' && { subscription_source: 'cloud' }),
  };
}

/**
 * Builds the request that publishes the bot in the showcase. The price is only a text, because
 * payments do not go through the engine.
 */
export function buildListing(bot: SharedBot, { listing }: ShareForm) {
  const { tagline, useCase, request, result, price, website } = listing;
  // An example needs both halves: a request `R` with a blank result gives an empty list. A blank
  // price or website leaves out its key.
  const [prompt, answer] = [request.trim(), result.trim()];
  return {
    source_bot_id: bot.id,
    title: bot.name,
    tagline: tagline.trim(),
    use_cases: [useCase.trim()],
    examples: prompt && answer ? [{ prompt, answer }] : [],
    ...(price.trim() && { price_display_text: price.trim() }),
    ...(website.trim() && { external_url: addUrlScheme(website) }),
    demo_enabled: true,
    visibility: 'public',
  };
}
