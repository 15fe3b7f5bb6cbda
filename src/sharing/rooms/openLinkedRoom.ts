import type { EngineError } from '../../engine/errors';
import { translate } from '../../i18n/translate';
import { showToast } from '../../shell/kit/ToastHost';
import { findRoom, loadRoom, openRoom, type RoomTab } from './roomsStore';

/** Opens a room from a link or a notification. The user may have lost access to the room. */
export async function openLinkedRoom(
  roomId: string,
  tab: RoomTab | undefined,
  messageId: string | null,
): Promise<void> {
  if (!findRoom(roomId)) {
    try {
      if (!(await loadRoom(roomId))) return;
    } catch (error) {
      if ((error as EngineError).status === 404) {
        showToast(translate('r20a.access_gone_title'));
        return;
      }
      // After other errors, the room screen opens anyway and tries again.
    }
  }
  openRoom(roomId, tab, messageId);
}
