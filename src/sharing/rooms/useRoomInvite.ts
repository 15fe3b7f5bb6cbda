import { useState } from 'react';
import { tell } from '../../engine/pageEvents';
import { translate } from '../../i18n/translate';
import { getPendingInvite, pendingInviteCode } from '../../shell/device/pendingInvites';
import { botCatalog } from '../privateBots/catalog';
import { loadBotCatalog } from '../privateBots/loadCatalog';

/** The way into a room whose link was opened before the sign-in. */
export function useRoomInvite() {
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);

  async function enter(): Promise<void> {
    const invite = getPendingInvite();
    if (invite?.kind !== 'room') return;
    setIsBusy(true);
    setError(null);
    // Codes are taken only where there is a catalogue.
    const { available } = botCatalog.get().available ? botCatalog.get() : await loadBotCatalog();
    setIsBusy(false);
    if (available) tell('tolva:r20c', { view: 'activate', code: pendingInviteCode(invite) });
    else setError(translate('r20e.room_unavailable'));
  }
  return { isBusy, error, enter };
}
