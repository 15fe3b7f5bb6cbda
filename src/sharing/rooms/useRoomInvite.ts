import { useState } from 'react';
import { tell } from '../../engine/pageEvents';
import { translate } from '../../i18n/translate';
import { pendingInviteCode } from '../../shell/device/inviteWords';
import { clearPendingInvite, getPendingInvite } from '../../shell/device/pendingInvites';
import { reuseClaim } from '../privateBots/accessCode';
import { activateAccessCode, type CodeActivationError } from '../privateBots/activateCode';
import { botCatalog } from '../privateBots/catalog';
import { loadBotCatalog } from '../privateBots/loadCatalog';
import { openRoom } from './roomsStore';

/** The way into a room whose link was opened before the sign-in. */
export function useRoomInvite() {
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);

  async function enter(): Promise<void> {
    const invite = getPendingInvite();
    if (invite?.kind !== 'room') return;
    const code = pendingInviteCode(invite);
    setIsBusy(true);
    setError(null);
    const roomId = await activateAccessCode(reuseClaim(null, code)).then(
      (activation) => activation.roomId,
      (failure: CodeActivationError) => {
        // A link that is over lets nobody in at the next start either.
        if (failure.kind === 'invalid' || failure.kind === 'removed') clearPendingInvite('room');
        return null;
      },
    );
    if (roomId) {
      openRoom(roomId);
      clearPendingInvite('room');
    } else {
      // The window for codes tries again, and says what is wrong. It opens only with a catalogue.
      const { available } = botCatalog.get().available ? botCatalog.get() : await loadBotCatalog();
      tell('tolva:r20c', { view: 'activate', code });
      if (!available) setError(translate('r20e.room_unavailable'));
    }
    setIsBusy(false);
  }
  return { isBusy, error, enter };
}
