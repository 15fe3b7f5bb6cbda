import { useEffect, useState } from 'react';
import { emitPageEvent, onPageEvent } from '../../engine/pageEvents';
import { asRecord, asSentText } from '../../engine/records/coerce';
import { useStore } from '../../shell/kit/useStore';
import { refuseOnLimitedDevice } from '../../shell/screens/missingRights';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { getPersonKey } from '../../shell/stores/person';
import { NewGroupDialog } from './dialogs/NewGroupDialog';
import { RoomInviteDialog } from './dialogs/RoomInviteDialog';
import { ShareChatToRoomDialog } from './dialogs/ShareChatToRoomDialog';
import { loadRooms, reloadRooms, roomsStore, useRooms } from './roomsStore';

/** How often the unread counts of closed rooms are updated. */
const POLL_INTERVAL_MS = 30_000;

interface ViewRequest {
  view: string;
  roomId: string;
  isFromHome: boolean;
}

function pollRooms(): () => void {
  const load = () => {
    if (!document.hidden) void loadRooms();
  };
  load();
  const timer = setInterval(load, POLL_INTERVAL_MS);
  document.addEventListener('visibilitychange', load);
  return () => {
    clearInterval(timer);
    document.removeEventListener('visibilitychange', load);
  };
}

/** Keeps the list of rooms up to date, and opens the dialogs that create and share rooms. */
export function RoomsHost() {
  const { engine } = useWorkspace();
  const phase = useStore(engine, (state) => state.authPhase);
  const person = useStore(engine, getPersonKey);
  const isAvailable = useRooms((state) => state.available);
  const scope = useRooms((state) => (state.available ? state.scope : 'me'));
  const isOpen = useRooms((state) => state.openRoomId !== null);
  const [request, setRequest] = useState<ViewRequest | null>(null);

  useEffect(() => {
    if (phase === 'connected' && person) return pollRooms();
  }, [phase, person]);

  // `inboxChanges` increases when a room has something for the user, or when people were added or
  // removed. The rooms then have to be loaded again.
  const changes = useStore(engine, ({ inboxChanges }) => inboxChanges);
  const [changesAtStart] = useState(changes);
  useEffect(() => {
    if (changes !== changesAtStart) void reloadRooms();
  }, [changes, changesAtStart]);

  useEffect(() => {
    const { dataset } = document.documentElement;
    dataset.r20aScope = scope;
    dataset.r20aRoom = isOpen ? 'open' : 'none';
  }, [scope, isOpen]);
  useEffect(
    () => () => {
      // The team scope hides the bot list. Without rooms, the bot list must be visible again.
      if (!roomsStore.get().available) document.documentElement.dataset.r20aScope = 'me';
    },
    [],
  );

  useEffect(
    () =>
      onPageEvent('tolva:r20a', (detail) => {
        const { view, roomId, isFromHome } = asRecord(detail);
        // The room screen handles requests to add people and bots.
        if (view === 'add') return;
        if (view !== 'open' && refuseOnLimitedDevice(engine)) return;
        setRequest({
          view: asSentText(view),
          roomId: asSentText(roomId),
          isFromHome: isFromHome === true,
        });
      }),
    [engine],
  );

  if (!isAvailable) return null;
  const close = () => setRequest(null);
  if (request?.view === 'share-chat') return <ShareChatToRoomDialog onClose={close} />;
  if (request?.view === 'new-group') {
    const goBack = () => {
      close();
      if (request.isFromHome) emitPageEvent('tolva:open-bots-home-r18');
    };
    return <NewGroupDialog onClose={goBack} onCreated={close} />;
  }
  if (request?.view === 'share-room') {
    return <RoomInviteDialog roomId={request.roomId} onClose={close} />;
  }
  return null;
}
