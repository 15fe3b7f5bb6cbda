/*
 * Leads from a pending room invite to the dialog that takes its code, with a check of the bot
 * catalog in between. The dialog is reached through a page event, and `isBusy` and `error` reflect
 * the last attempt.
 */
import { useState } from 'react';
import { emitPageEvent } from '../../engine/pageEvents';
import { translate } from '../../i18n/translate';
import { pendingInviteCode } from '../../shell/device/inviteLabels';
import { getPendingInvite } from '../../shell/device/pendingInvites';
import { botCatalog } from '../privateBots/botCatalog';
import { loadBotCatalog } from '../privateBots/loadBotCatalog';

/** Provides the action that opens the pending invite to a room, in the dialog for access codes. */
export function useRoomInvite() {
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);

  async function enter(): Promise<void> {
    const invite = getPendingInvite();
    if (invite?.kind !== 'room') return;
    setIsBusy(true);
    setError(null);
    // Loads the catalog only if the stored one is not available, so an earlier negative result is
    // checked again at the next attempt.
    const { available } = botCatalog.get().available ? botCatalog.get() : await loadBotCatalog();
    if (available)
      emitPageEvent('tolva:r20c', { view: 'activate', code: pendingInviteCode(invite) });
    else setError(translate('r20e.room_unavailable'));
    setIsBusy(false);
  }
  return { isBusy, error, enter };
}
