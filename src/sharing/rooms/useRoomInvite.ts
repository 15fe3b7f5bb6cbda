import { useState } from 'react';
import { emitPageEvent } from '../../engine/pageEvents';
import { translate } from '../../i18n/translate';
import { pendingInviteCode } from '../../shell/device/inviteLabels';
import { getPendingInvite } from '../../shell/device/pendingInvites';
import { botCatalog } from '../privateBots/catalog';
import { loadBotCatalog } from '../privateBots/loadCatalog';

/** The way into a room whose link was opened before the sign-in: through the window for codes. */
export function useRoomInvite() {
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);

  async function enter(): Promise<void> {
    const invite = getPendingInvite();
    if (invite?.kind !== 'room') return;
    setIsBusy(true);
    setError(null);
    const { available } = botCatalog.get().available ? botCatalog.get() : await loadBotCatalog();
    if (available)
      emitPageEvent('tolva:r20c', { view: 'activate', code: pendingInviteCode(invite) });
    else setError(translate('r20e.room_unavailable'));
    setIsBusy(false);
  }
  return { isBusy, error, enter };
}
