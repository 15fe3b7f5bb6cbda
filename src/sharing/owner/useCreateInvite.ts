import { useEffect, useRef, useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import { useI18n } from '../../i18n/I18nProvider';
import { copyLink } from '../copyLink';
import { tokenLimitLabel } from '../limitTexts';
import { showSharingToast } from '../SharingToastHost';
import { saveSponsorName } from '../shareSettings';
import { type SharingErrorInfo, sharingErrorInfo } from '../sharingErrors';
import { useCooldown } from '../useCooldown';
import { forgetPublication, publish } from './publication';
import { isSealed, type ShareForm } from './shareForm';
import type { SharePlan } from './sharePlan';
import { buildInvite, buildListing, type SharedBot } from './shareRequest';

export interface CreatedInvite {
  link: string;
  code: string;
  limit: string | undefined;
}

/** Makes the link of a share. What it has made is shown as long as the owner changes nothing. */
export function useCreateInvite(bot: SharedBot, form: ShareForm, plan: SharePlan) {
  const { t } = useI18n();
  const invite = buildInvite(bot, form, plan);
  const listing = isSealed(form) && form.isPublished ? buildListing(bot, form) : null;
  const wishes = JSON.stringify([invite, listing]);
  const latest = useRef(wishes);
  useEffect(() => {
    latest.current = wishes;
  });
  const [created, setCreated] = useState<(CreatedInvite & { wishes: string }) | null>(null);
  const [error, setError] = useState<SharingErrorInfo | null>(null);
  const [isCreating, setIsCreating] = useState(false);
  const [isCooling, cool] = useCooldown();

  async function send(): Promise<void> {
    if (!invite) return;
    const { link, code, limit } = await SharingApi.createInvite(invite);
    // Each share asks for the name anew.
    saveSponsorName('');
    if (listing && !(await publish(listing))) {
      showSharingToast(
        t('Ссылка готова; повторить публикацию на Витрине можно в «Кодах и доступах».'),
      );
    }
    if (latest.current !== wishes) return showSharingToast(t('seq73.config_changed'));
    // Copying the old way takes the selection away, which the link gets as soon as it stands there.
    await copyLink(link ?? '');
    setCreated({
      wishes,
      link: link ?? '',
      code,
      limit: limit && tokenLimitLabel(limit),
    });
  }

  async function create(): Promise<void> {
    setIsCreating(true);
    setError(null);
    forgetPublication();
    try {
      await send();
    } catch (failure) {
      const info = sharingErrorInfo(failure);
      setError(info);
      if (info.action === 'cooldown') cool();
    } finally {
      setIsCreating(false);
    }
  }

  return {
    create,
    isCreating,
    canCreate: plan.canCreate && !isCreating && !isCooling,
    error,
    created: created?.wishes === wishes ? created : null,
    /** Another choice of whom the bot is for begins anew. */
    forget: () => {
      setCreated(null);
      setError(null);
    },
  };
}
