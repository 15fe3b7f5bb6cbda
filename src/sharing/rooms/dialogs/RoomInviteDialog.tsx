/*
 * Creates an invite link with a chosen lifetime and then swaps the form for a view that shares it.
 * The inviter's name is saved first, then the link is requested, recorded in the room store and
 * copied. If no usable invite comes back, the form stays and says so.
 */
import { useState } from 'react';
import { writeClipboardText } from '../../../content/clipboard';
import { ROOM_INVITE_TTLS_MS, RoomsApi } from '../../../engine/endpoints/rooms';
import type { RoomInviteTtl } from '../../../engine/records/roomTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { ModalLayer } from '../../../shell/kit/ModalLayer';
import { SignInCodeNotice } from '../../SignInCodeNotice';
import { patchRoom, useRoom } from '../roomsStore';
import { useRoomAction } from '../useRoomAction';
import { LifetimeChoice } from './LifetimeChoice';
import { RoomShareResult } from './RoomShareResult';
import { useInviterName } from './useInviterName';
import './dialogs.css';

interface RoomInviteDialogProps {
  roomId: string;
  onClose: () => void;
}

/** Creates an invite link for the room. */
export function RoomInviteDialog({ roomId, onClose }: RoomInviteDialogProps) {
  const { t } = useI18n();
  const room = useRoom(roomId);
  const isClient = room?.kind === 'client_room';
  const [ttl, setTtl] = useState<RoomInviteTtl>(isClient ? '30d' : '7d');
  const [isLinkUnavailable, setIsLinkUnavailable] = useState(false);
  const [result, setResult] = useState<{ url: string; copied: boolean } | null>(null);
  const ownName = useInviterName();
  const { isBusy, run } = useRoomAction();
  // While the room is not in the store its title is dropped, and the separator with it.
  const title = [t('r20a.share'), room?.title].filter(Boolean).join(' · ');

  // This return has to stay below the hooks, since React needs them to run in the same order on
  // every render.
  if (result) {
    return (
      <ModalLayer title={title} onClose={onClose} testId="share-room">
        <RoomShareResult {...result} title={room?.title ?? 'Tolva'} onClose={onClose} />
      </ModalLayer>
    );
  }
  const create = () =>
    run(async () => {
      // If saving the name fails, the steps below do not run and no invite is created.
      await ownName.save();
      const invite = await RoomsApi.createInvite(roomId, ttl);
      // Set on each attempt, so a later success also takes the notice away.
      setIsLinkUnavailable(!invite);
      if (!invite) return;
      // The newest invite goes first.
      patchRoom(roomId, ({ invites }) => ({ invites: [invite, ...invites] }));
      // The link is shown whether or not copying worked, and copied tells the result view which of
      // the two happened.
      setResult({ url: invite.url, copied: await writeClipboardText(invite.url) });
    });
  // Worked out from the current time on each render, so it follows the chosen lifetime but is only
  // a preview of the real end.
  const end = new Date(Date.now() + ROOM_INVITE_TTLS_MS[ttl]).toLocaleDateString(undefined, {
    day: 'numeric',
    month: 'short',
  });
  return (
    <ModalLayer
      title={title}
      onClose={onClose}
      testId="share-room"
      footer={
        <Button variant="primary" disabled={isBusy || !room} onClick={create}>
          {t('r20a.open_copy')}
        </Button>
      }
    >
      <div className="r20a-form">
        {ownName.field}
        <LifetimeChoice value={ttl} onChange={setTtl} />
        <p className="r20a-note">{t('r20a.link_expires', { when: end })}</p>
        {isLinkUnavailable && <p role="status">{t('r20a.invite_once')}</p>}
        {isClient && <p className="r20a-note">{t('r20a.client_rule')}</p>}
        <SignInCodeNotice />
      </div>
    </ModalLayer>
  );
}
