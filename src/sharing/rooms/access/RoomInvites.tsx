/*
 * Manages the invite links of a room: a lifetime is chosen, a link is created with it, and each
 * link in the list can be shared or revoked. Create and revoke go through one useRoomAction, wait
 * for the server, and then patch the invites in the rooms store, from which the updated list comes
 * back as the `room` prop. A revoked invite stays in the list as a record, without its menu and
 * share buttons.
 */
import { useState } from 'react';
import { RoomsApi } from '../../../engine/endpoints/rooms';
import type { Room, RoomInvite, RoomInviteTtl } from '../../../engine/records/roomTypes';
import { formatTime } from '../../../i18n/formatTime';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { MoreMenu } from '../../../shell/kit/MoreMenu';
import { Row } from '../../../shell/kit/Row';
import { showToast } from '../../../shell/kit/ToastHost';
import { LinkAudience } from '../../LinkAudience';
import { ShareActions } from '../../ShareActions';
import { SignInCodeNotice } from '../../SignInCodeNotice';
import { LifetimeChoice } from '../dialogs/LifetimeChoice';
import { removeProtocol } from '../dialogs/RoomLink';
import { useInviterName } from '../dialogs/useInviterName';
import { patchRoom } from '../roomsStore';
import { useRoomAction } from '../useRoomAction';

/**
 * Without `as const` the values would widen to plain strings and lose their literal types.
 */
const timeFormat = { day: 'numeric', month: 'short', hour: '2-digit', minute: '2-digit' } as const;

/** Invites for one person are listed by e-mail address, all others by link. */
const getInviteName = ({ email, url }: RoomInvite): string => email ?? removeProtocol(url);

/** Lists, creates and revokes the invite links of the room. */
export function RoomInvites({ room }: { room: Room }) {
  const { t } = useI18n();
  const [ttl, setTtl] = useState<RoomInviteTtl>('7d');
  // One object supplies both the input field rendered below and the `save` that `create` calls, so
  // the two must come from the same hook call.
  const ownName = useInviterName();
  const { isBusy, run } = useRoomAction();
  // The inviter's name is saved before the link is requested. If saving fails, no invite is
  // created.
  const create = () =>
    run(async () => {
      await ownName.save();
      const invite = await RoomsApi.createInvite(room.id, ttl);
      // A response without an invite adds nothing to the list; the user gets a toast instead.
      if (!invite) return showToast(t('r20a.invite_once'));
      // The new invite goes to the front, so it is the first one that the search for an open link
      // meets.
      patchRoom(room.id, ({ invites }) => ({ invites: [invite, ...invites] }));
    });
  const revoke = (id: string) =>
    run(async () => {
      await RoomsApi.revokeInvite(room.id, id);
      // The invite is marked and not removed, so its row remains and shows as revoked. The time
      // comes from the local clock; the code here only tests whether it is set.
      patchRoom(room.id, ({ invites }) => ({
        invites: invites.map((one) => (one.id === id ? { ...one, revokedAt: Date.now() } : one)),
      }));
      showToast(t('r20a.revoked_toast'));
    });
  // The order matters: a revoked link says so even if it also has an expiry time. Without an
  // expiry time the label is built from the lifetime, and otherwise the time itself is shown.
  const formatState = ({ revokedAt, expiresAt, ttl: lifetime }: RoomInvite) => {
    if (revokedAt) return t('r20a.link_revoked');
    if (expiresAt === null) return t(`r20a.ttl_${lifetime}`);
    return t('r20a.link_expires', { when: formatTime(expiresAt, timeFormat) });
  };
  // Gives false for an empty list, so the row gets no facts. With Ann and Bea in the list, the
  // text names "Ann, Bea".
  const describeBlockedPeople = ({ shutFor }: RoomInvite) =>
    shutFor.length > 0 &&
    t(
      'Ссылка закрыта для новых людей, чтобы по ней не вернулись: {value0}. Для новых нужна новая ссылка.',
      {
        value0: shutFor.join(', '),
      },
    );
  // Takes the first invite in list order that is not revoked. If there is none, the audience of a
  // link is not shown at all.
  const open = room.invites.find(({ revokedAt }) => !revokedAt);
  return (
    <section>
      <h2>{t('r20a.links')}</h2>
      {ownName.field}
      <div className="r20a-access__new">
        <LifetimeChoice value={ttl} onChange={setTtl} />
        <Button size="sm" disabled={isBusy} data-r20a-new-link="" onClick={create}>
          {t('r20a.new_link')}
        </Button>
      </div>
      <SignInCodeNotice />
      {open && <LinkAudience url={open.url} />}
      {room.invites.length > 0 && (
        <div className="rows">
          {room.invites.map((invite) => (
            <Row
              key={invite.id}
              data-r20a-invite={invite.id}
              title={getInviteName(invite)}
              note={formatState(invite)}
              facts={!invite.revokedAt && describeBlockedPeople(invite)}
              isMultiline
              actions={
                !invite.revokedAt && (
                  <MoreMenu
                    label={`${t('r20a.more')} · ${getInviteName(invite)}`}
                    items={[
                      {
                        label: t('r20a.revoke_link'),
                        danger: true,
                        testId: 'revoke-link',
                        onClick: () => void revoke(invite.id),
                      },
                    ]}
                  />
                )
              }
            >
              {!invite.revokedAt && (
                <ShareActions
                  compact
                  url={invite.url}
                  code={invite.code ?? ''}
                  roomName={room.title}
                  testId={invite.id}
                />
              )}
            </Row>
          ))}
        </div>
      )}
    </section>
  );
}
