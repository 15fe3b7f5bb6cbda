import { useState } from 'react';
import { RoomsApi } from '../../../engine/endpoints/rooms';
import type { Room, RoomInvite, RoomInviteTtl } from '../../../engine/records/roomTypes';
import { formatTime } from '../../../i18n/formatTime';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { MoreMenu } from '../../../shell/kit/MoreMenu';
import { Row } from '../../../shell/kit/Row';
import { showToast } from '../../../shell/kit/ToastHost';
import { CodesInLog } from '../../CodesInLog';
import { LinkAudience } from '../../LinkAudience';
import { ShareActions } from '../../ShareActions';
import { LifetimeChoice } from '../dialogs/LifetimeChoice';
import { withoutProtocol } from '../dialogs/RoomLink';
import { useOwnName } from '../dialogs/useOwnName';
import { patchRoom } from '../roomsStore';
import { useRoomAction } from '../useRoomAction';

const moment = { day: 'numeric', month: 'short', hour: '2-digit', minute: '2-digit' } as const;

/** A link for one person is known by their address. */
const nameOf = ({ email, url }: RoomInvite): string => email ?? withoutProtocol(url);

/** The links that let people in, and the way to make and to end them. */
export function RoomInvites({ room }: { room: Room }) {
  const { t } = useI18n();
  const [ttl, setTtl] = useState<RoomInviteTtl>('7d');
  const ownName = useOwnName();
  const { isBusy, run } = useRoomAction();
  const create = () =>
    run(async () => {
      await ownName.save();
      const invite = await RoomsApi.createInvite(room.id, ttl);
      if (!invite) return showToast(t('r20a.invite_once'));
      patchRoom(room.id, ({ invites }) => ({ invites: [invite, ...invites] }));
    });
  const turnOff = (id: string) =>
    run(async () => {
      await RoomsApi.revokeInvite(room.id, id);
      patchRoom(room.id, ({ invites }) => ({
        invites: invites.map((one) => (one.id === id ? { ...one, revokedAt: Date.now() } : one)),
      }));
      showToast(t('r20a.revoked_toast'));
    });
  const stateOf = ({ revokedAt, expiresAt, ttl: lifetime }: RoomInvite) => {
    if (revokedAt) return t('r20a.link_revoked');
    if (expiresAt === null) return t(`r20a.ttl_${lifetime}`);
    return t('r20a.link_expires', { when: formatTime(expiresAt, moment) });
  };
  const whomItShuts = ({ shutFor }: RoomInvite) =>
    shutFor.length > 0 &&
    t(
      'Новых людей не впустит, чтобы по ней не вернулись: {value0}. Для новых нужна новая ссылка.',
      {
        value0: shutFor.join(', '),
      },
    );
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
      <CodesInLog />
      {open && <LinkAudience url={open.url} />}
      {room.invites.length > 0 && (
        <div className="rows">
          {room.invites.map((invite) => (
            <Row
              key={invite.id}
              data-r20a-invite={invite.id}
              title={nameOf(invite)}
              note={stateOf(invite)}
              facts={!invite.revokedAt && whomItShuts(invite)}
              isMultiline
              actions={
                !invite.revokedAt && (
                  <MoreMenu
                    label={`${t('r20a.more')} · ${nameOf(invite)}`}
                    items={[
                      {
                        label: t('r20a.revoke_link'),
                        danger: true,
                        testId: 'revoke-link',
                        onClick: () => void turnOff(invite.id),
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
