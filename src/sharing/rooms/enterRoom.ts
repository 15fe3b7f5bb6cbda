import type { EngineError } from '../../engine/errors';
import { translate } from '../../i18n/translate';
import { showToast } from '../../shell/kit/ToastHost';
import { findRoom, loadRoom, openRoom, type RoomTab } from './roomsStore';

/** Opens a room to which something elsewhere leads, and which may be closed to the viewer by now. */
export async function enterRoom(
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
      // The room itself goes on trying.
    }
  }
  openRoom(roomId, tab, messageId);
}
