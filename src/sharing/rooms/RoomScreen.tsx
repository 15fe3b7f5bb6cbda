/*
 * Shows one room in one of three states: a skeleton until the room is in the store, a notice when
 * access was revoked, or the full room with header, budget ribbon and tabs. RoomScreen picks the
 * state and keeps the data coming, and OpenRoom draws the full room. The chosen tab lives in
 * roomsStore, so code outside the component can change it, while the dialog for adding people is
 * local state. Files dropped or pasted anywhere in the open room go to the draft of its next
 * message.
 */
import { DoorClosed, Files, SquareKanban } from 'lucide-react';
import { type ClipboardEvent, useEffect, useState } from 'react';
import { emitPageEvent, onPageEvent } from '../../engine/pageEvents';
import { asRecord } from '../../engine/records/coerce';
import type { Room } from '../../engine/records/roomTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { ModalLayer } from '../../shell/kit/ModalLayer';
import { getPastedFiles } from '../../shell/kit/pastedFiles';
import { Skeleton } from '../../shell/kit/Skeleton';
import { Tabs, tabId } from '../../shell/kit/Tabs';
import { useBack } from '../../shell/kit/useBack';
import { useFileDrop } from '../../shell/kit/useFileDrop';
import { useJustChanged } from '../../shell/kit/useJustChanged';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { pollForAccess } from '../pollForAccess';
import { UnsentDraft } from '../UnsentDraft';
import { RoomAccessTab } from './access/RoomAccessTab';
import { RoomBudgetRibbon } from './budget/RoomBudgetRibbon';
import { RoomChatTab } from './chat/RoomChatTab';
import { addRoomDraftFiles } from './chat/roomDraftFiles';
import { roomTexts } from './chat/roomDrafts';
import { RoomHeader } from './RoomHeader';
import { RoomPeoplePicker } from './RoomPeoplePicker';
import {
  loadRoom,
  openRoom,
  type RoomTab,
  roomsStore,
  roomTabs,
  useRoom,
  useRooms,
} from './roomsStore';
import { syncRoom } from './syncRoom';
import './RoomScreen.css';

/**
 * A type guard, so that TypeScript accepts the tab as the kind of RoomSoonTab after the check.
 */
const isPlanned = (tab: RoomTab): tab is 'files' | 'board' => tab === 'files' || tab === 'board';
/**
 * Links the tabs and the panel for assistive technology, so both must use the same id.
 */
const TAB_PANEL_ID = 'r20a-tab';
/**
 * Defined outside the component, so the list and the ref stay the same objects on each render.
 */
const lightboxProps = {
  opensOn: ['tolva:lightbox-seq62'] as const,
  // The lightbox can watch a message list for clicks on pictures. It gets no list here, because
  // the pictures of a room have their own click handlers.
  props: { feedRef: { current: null } },
};

interface RoomScreenProps {
  roomId: string;
  mobile: boolean;
}

export function RoomScreen({ roomId, mobile }: RoomScreenProps) {
  const { t } = useI18n();
  const { engine, navigation } = useWorkspace();
  const room = useRoom(roomId);
  // Also false while the room is missing, so a room that is still loading is synced and not
  // polled.
  const isClosed = room?.accessRevoked === true;
  // The user can lose access and get it back while the room is open. The new content must not
  // receive a click that was meant for the old one.
  const isNew = useJustChanged(isClosed);
  // Either polls for access or syncs, never both. When a poll brings the room back, isClosed
  // changes and the sync takes over. The effect depends on isClosed and not on the room, because
  // each new message would otherwise restart it.
  useEffect(
    () => (isClosed ? pollForAccess(() => loadRoom(roomId), engine) : syncRoom(roomId)),
    [roomId, isClosed, engine],
  );

  // Serves the back action in all three states. On a wide screen, closing the room is enough. On
  // mobile, the navigation has to leave the room too, unless access was revoked, and then the bots
  // home is opened.
  const leave = () => {
    openRoom(null);
    if (!mobile) return;
    if (!room?.accessRevoked) navigation.leaveRoom(roomId);
    emitPageEvent('tolva:open-bots-home-r18');
  };
  // Must stay above the early returns below, because React needs the same hooks in the same order
  // on each render.
  useBack(leave);

  if (!room) {
    return (
      <div className="r20a-room" data-r20a-room="loading">
        <Skeleton label={t('Загружаем…')} />
      </div>
    );
  }
  // The room is still in the store, so its title can be named, and text that was not sent is shown
  // so that the user does not lose it.
  if (isClosed) {
    return (
      <div className="r20a-room r20a-room--gone" data-r20a-room="gone" data-new={isNew}>
        <EmptyState
          icon={<DoorClosed />}
          title={t('r20a.access_gone_title')}
          description={t('r20a.access_gone_body', { room: room.title })}
          action={<Button onClick={leave}>{t('r20a.back')}</Button>}
        />
        <UnsentDraft>{roomTexts.get(roomId)}</UnsentDraft>
      </div>
    );
  }
  // The key remounts the content when the room changes. Without it, an open dialog for adding
  // people would carry over to the next room.
  return <OpenRoom key={roomId} room={room} isNew={isNew} onLeave={leave} />;
}

const setTab = (tab: RoomTab): void => roomsStore.set({ tab });

interface OpenRoomProps {
  room: Room;
  /** Whether the user has just got access again while the screen was open. */
  isNew: boolean;
  onLeave: () => void;
}

function OpenRoom({ room, isNew, onLeave }: OpenRoomProps) {
  const { t } = useI18n();
  const tab = useRooms((state) => state.tab);
  const [isAdding, setIsAdding] = useState(false);
  const drop = useRoomFileDrop(room.id);

  // RoomsHost skips requests with the view "add" and leaves them to this listener. Requests for
  // another room are ignored.
  useEffect(
    () =>
      onPageEvent('tolva:r20a', (detail) => {
        const { view, roomId } = asRecord(detail);
        if (view !== 'add' || roomId !== room.id) return;
        setTab('chat');
        setIsAdding(true);
      }),
    [room.id],
  );

  return (
    <section
      className="r20a-room"
      aria-label={room.title}
      data-r20a-kind={room.kind}
      data-r20a-room={room.id}
      data-new={isNew}
      {...drop}
    >
      <RoomHeader room={room} onLeave={onLeave} onAdd={() => setIsAdding(true)} />
      <RoomBudgetRibbon room={room} />
      <Tabs
        className="r20a-tabs"
        label={room.title}
        tabs={roomTabs.map((id) => ({
          id,
          label: (
            <>
              {t(`r20a.tab_${id}`)}
              {isPlanned(id) && <small>{t('r20a.soon_badge')}</small>}
            </>
          ),
        }))}
        chosen={tab}
        onChoose={setTab}
        panelId={TAB_PANEL_ID}
        dataAttribute="data-r20a-tab"
      />
      <div
        id={TAB_PANEL_ID}
        className="r20a-room__body"
        role="tabpanel"
        aria-labelledby={tabId(TAB_PANEL_ID, tab)}
      >
        {tab === 'chat' && <RoomChatTab room={room} onLimit={() => setTab('access')} />}
        {tab === 'access' && <RoomAccessTab room={room} />}
        {isPlanned(tab) && <RoomSoonTab kind={tab} />}
      </div>
      <Screen name="ChatImageLightbox" as="background" {...lightboxProps} />
      {isAdding && (
        <ModalLayer title={t('r20a.add_title')} onClose={() => setIsAdding(false)} testId="add">
          <RoomPeoplePicker room={room} onDone={() => setIsAdding(false)} />
        </ModalLayer>
      )}
    </section>
  );
}

/** A placeholder for a tab that is not available yet. */
function RoomSoonTab({ kind }: { kind: 'files' | 'board' }) {
  const { t } = useI18n();
  const Icon = kind === 'files' ? Files : SquareKanban;
  return (
    <EmptyState icon={<Icon />} title={t('r20a.soon_badge')} description={t(`r20a.${kind}_soon`)} />
  );
}

/** Adds files that are dropped or pasted into a room to the next message. */
function useRoomFileDrop(roomId: string) {
  const { handlers } = useFileDrop((files) => addRoomDraftFiles(roomId, files));
  return {
    ...handlers,
    // Paste events bubble up from the message field, so one handler on the section is enough.
    onPaste(event: ClipboardEvent) {
      const files = getPastedFiles(event.clipboardData);
      // Without files, the event is left alone and the browser pastes the text as usual.
      if (files.length === 0) return;
      // Keeps the browser from also inserting what the clipboard holds as text.
      event.preventDefault();
      addRoomDraftFiles(roomId, files);
    },
  };
}
