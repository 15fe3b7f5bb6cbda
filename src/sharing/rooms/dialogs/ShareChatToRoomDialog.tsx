/*
 * Collects the options for a new room in local state, shows their effect in SharePreview, and
 * creates the room with one request when the footer button is pressed. That request is followed by
 * copying the link, updating the room list and storing the result. Once a result is set, the same
 * dialog shows RoomShareResult instead of the form. The bot and thread are fixed when the dialog
 * opens, while the messages are read from the engine store through useStore.
 */
import { useState } from 'react';
import { writeClipboardText } from '../../../content/clipboard';
import { RoomsApi } from '../../../engine/endpoints/rooms';
import { normalizeRoom } from '../../../engine/records/room';
import type { RoomPreset } from '../../../engine/records/roomTypes';
import { DEFAULT_ROOM_BUDGET_USD } from '../../../engine/roomLimits';
import { isSharedBot } from '../../../engine/sharedBots';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { ModalLayer } from '../../../shell/kit/ModalLayer';
import { TextArea } from '../../../shell/kit/TextArea';
import { TextField } from '../../../shell/kit/TextField';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { SignInCodeNotice } from '../../SignInCodeNotice';
import { CLIENT_ROOM_DAYS, formatRoomUsd } from '../roomRules';
import { reloadRooms, upsertRoom } from '../roomsStore';
import { useRoomAction } from '../useRoomAction';
import { RoomPresetPicker } from './RoomPresetPicker';
import { RoomShareResult } from './RoomShareResult';
import { SharePreview } from './SharePreview';
import { useInviterName } from './useInviterName';
import './dialogs.css';

/**
 * 24 × 60 × 60 × 1000, in the milliseconds that Date.now() counts.
 */
const DAY_MS = 86_400_000;

/** Creates a room that starts with the selected conversation. */
export function ShareChatToRoomDialog({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // React calls engine.get only for the first render, so selecting another chat elsewhere does not
  // change which thread this dialog shares or which bot it names.
  const [{ selectedBot: bot, selectedTask: thread }] = useState(engine.get);
  const threadId = thread?.threadId ?? '';
  const messages = useStore(engine, (state) => state.selectedMessages);
  const hasMore = useStore(engine, (state) => state.selectedHasEarlier);
  // Null shares the whole chat and is sent to the engine as it is.
  const [startId, setStartId] = useState<string | null>(null);
  const [hidesSecrets, setHidesSecrets] = useState(true);
  const [note, setNote] = useState('');
  const [preset, setPreset] = useState<RoomPreset>('team');
  // Uses || so that an empty thread title also falls through to the bot's name, and to "Project"
  // if there is no bot either. Later edits are not overwritten, since this is only the initial
  // value.
  const [name, setName] = useState(thread?.title || bot?.name || 'Project');
  const [result, setResult] = useState<{
    url: string;
    roomId: string | null;
    copied: boolean;
  } | null>(null);
  const ownName = useInviterName();
  const { isBusy, run } = useRoomAction();
  // A name of spaces only becomes "Project". The request, the entry in the room list and the
  // result view share this value, so they agree on the title.
  const title = name.trim() || 'Project';

  // This return has to stay below the hooks, because React needs the same hooks in the same order
  // on every render.
  if (result) {
    return (
      <ModalLayer title={t('r20a.share_title')} onClose={onClose} testId="share-chat">
        <RoomShareResult {...result} title={title} onClose={onClose} />
      </ModalLayer>
    );
  }
  const share = () =>
    run(async () => {
      // Comes first because the invite contains the sender's name. If saving rejects, nothing
      // below runs and no room is created.
      await ownName.save();
      // Counted from the moment of the click, not from when the dialog opened. Only client rooms
      // expire; null means no end date. With a limit of 2 days, for example, this adds 172,800,000
      // ms.
      const expiresAt = preset === 'client' ? Date.now() + CLIENT_ROOM_DAYS * DAY_MS : null;
      const { roomId, inviteUrl: url } = await RoomsApi.shareChat({
        threadId,
        startMessageId: startId,
        hidesSecrets,
        note: note.trim(),
        preset,
        expiresAt,
        title,
      });
      // With an empty link the clipboard is left alone and copied is false, which makes
      // RoomShareResult use its other status text.
      const copied = url !== '' && (await writeClipboardText(url));
      // Needed only for the local list entry. The request passes the preset itself.
      const kind = preset === 'client' ? 'client_room' : 'project_group';
      // Shows the room in the list before the engine returns it.
      const room = normalizeRoom({ id: roomId, title, kind, expiresAt });
      // normalizeRoom can return nothing usable, in which case the list has only the reload below
      // to rely on.
      if (room) upsertRoom(room);
      await reloadRooms();
      // Set last, because it replaces the form with the result. The roomId goes along so that the
      // result can offer a button that opens the room.
      setResult({ url, roomId, copied });
    });
  return (
    <ModalLayer
      wide
      title={t('r20a.share_title')}
      onClose={onClose}
      testId="share-chat"
      footer={
        <Button variant="primary" disabled={isBusy} onClick={share}>
          {t('r20a.open_copy')}
        </Button>
      }
    >
      <div className="r20a-share">
        <SharePreview
          messages={messages}
          hasMore={hasMore}
          botName={bot?.name ?? ''}
          startId={startId}
          onStartChange={setStartId}
          hidesSecrets={hidesSecrets}
          onHidesSecretsChange={setHidesSecrets}
        />
        <div className="r20a-form">
          <TextField
            label={t('r20a.room_name')}
            maxLength={120}
            value={name}
            data-r20a-autofocus=""
            onChange={(event) => setName(event.target.value)}
          />
          {ownName.field}
          <RoomPresetPicker value={preset} onChange={setPreset} />
          {bot && !isSharedBot(bot) && (
            <p className="r20a-note">
              {t(
                '{value0} придёт в комнату с вами, вместе со своими инструкциями. За ответы там платите вы, не больше {value1}.',
                {
                  value0: bot.name,
                  value1: formatRoomUsd(DEFAULT_ROOM_BUDGET_USD),
                },
              )}
            </p>
          )}
          <TextArea
            label={t('r20a.handoff')}
            placeholder={t('r20a.handoff_ph')}
            rows={3}
            value={note}
            onChange={(event) => setNote(event.target.value)}
          />
          <SignInCodeNotice />
        </div>
      </div>
    </ModalLayer>
  );
}
