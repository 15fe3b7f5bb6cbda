/*
 * Creates an invite and tracks its progress, error and resulting link. Each render rebuilds the
 * requests and a key from their content. `create` sends the invite, then publishes the listing if
 * there is one, then copies the link and stores it with its key. The key decides whether a link
 * still belongs to the current settings.
 */
import { useEffect, useRef, useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import { useI18n } from '../../i18n/I18nProvider';
import { copyLink } from '../copyLink';
import { tokenLimitLabel } from '../limitTexts';
import { showSharingToast } from '../SharingToastHost';
import { saveSponsorName } from '../shareSettings';
import { type SharingErrorInfo, sharingErrorInfo } from '../sharingErrors';
import { useCooldown } from '../useCooldown';
import { clearPublication, publish } from './publication';
import { isSealed, type ShareForm } from './shareForm';
import type { SharePlan } from './sharePlan';
import { buildInvite, buildListing, type SharedBot } from './shareRequest';

export interface CreatedInvite {
  link: string;
  code: string;
  limit: string | undefined;
}

/** Creates the invite link. The link stays visible until the owner changes a setting. */
export function useCreateInvite(bot: SharedBot, form: ShareForm, plan: SharePlan) {
  const { t } = useI18n();
  const invite = buildInvite(bot, form, plan);
  const listing = isSealed(form) && form.isPublished ? buildListing(bot, form) : null;
  // The request objects are new on each render, so they are compared as text.
  const requestKey = JSON.stringify([invite, listing]);
  // `send` keeps the key of the render that started it, while this ref follows the newest render.
  // The difference reveals a change made during the request.
  const latest = useRef(requestKey);
  useEffect(() => {
    latest.current = requestKey;
  });
  const [created, setCreated] = useState<(CreatedInvite & { requestKey: string }) | null>(null);
  const [error, setError] = useState<SharingErrorInfo | null>(null);
  const [isCreating, setIsCreating] = useState(false);
  const [isCooling, startCooldown] = useCooldown();

  async function send(): Promise<void> {
    if (!invite) return;
    const { link, code, limit } = await SharingApi.createInvite(invite);
    // Clears the saved sponsor name, so that the next share does not use it again.
    saveSponsorName('');
    // The invite exists by now, so a failed publication shows a toast and the link is still
    // delivered.
    if (listing && !(await publish(listing))) {
      showSharingToast(
        t('Ссылка готова; повторить публикацию на Витрине можно в «Кодах и доступах».'),
      );
    }
    // The settings changed while the request ran, so the link is neither copied nor shown.
    if (latest.current !== requestKey) return showSharingToast(t('seq73.config_changed'));
    // Copies the link before it is shown. The new link selects its own text, and copying later
    // would clear this selection in old browsers.
    await copyLink(link ?? '');
    setCreated({
      requestKey,
      link: link ?? '',
      code,
      limit: limit && tokenLimitLabel(limit),
    });
  }

  async function create(): Promise<void> {
    setIsCreating(true);
    setError(null);
    clearPublication();
    try {
      await send();
    } catch (failure) {
      const info = sharingErrorInfo(failure);
      setError(info);
      if (info.action === 'cooldown') startCooldown();
    } finally {
      // Runs after success, failure and the early returns of `send`, so the button cannot stay
      // blocked.
      setIsCreating(false);
    }
  }

  // A link with another key is hidden, not deleted: it reappears if the owner restores the old
  // settings before `reset` or a new link.
  return {
    create,
    isCreating,
    canCreate: plan.canCreate && !isCreating && !isCooling,
    error,
    created: created?.requestKey === requestKey ? created : null,
    reset: () => {
      setCreated(null);
      setError(null);
    },
  };
}
