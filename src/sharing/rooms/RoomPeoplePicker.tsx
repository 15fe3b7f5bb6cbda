/*
 * Lets the user search for people and bots and add them to a room, with one of three views at a
 * time: the candidate list, the payer step for a chosen bot, or the link of an invite that was not
 * mailed. A typed query goes through a delayed directory search and is combined with the user's
 * own bots into candidates. A click then sends an email invite, opens the payer step or adds the
 * entry at once. Additions go to the engine first and are then patched into the rooms store, while
 * email invites leave the member list alone.
 */
import { Bot, Check, Handshake, Mail, UserRound } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { RoomsApi } from '../../engine/endpoints/rooms';
import type { DirectoryEntry, Room, RoomPayer } from '../../engine/records/roomTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { translate } from '../../i18n/translate';
import { Row } from '../../shell/kit/Row';
import { SearchField } from '../../shell/kit/SearchField';
import { showToast } from '../../shell/kit/ToastHost';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { copyLink } from '../copyLink';
import { SignInCodeNotice } from '../SignInCodeNotice';
import { MemberMenu } from './access/MemberMenu';
import { useInviterName } from './dialogs/useInviterName';
import { InviteMailNotSent } from './InviteMailNotSent';
import { PayerStep } from './PayerStep';
import {
  addNewMember,
  canTakeOverPayment,
  findCandidates,
  findPayers,
  getHandle,
  isInRoom,
} from './roomCandidates';
import {
  canRemoveMember,
  findHost,
  needsHostConsent,
  needsOwnerConsent,
  roomBudgetState,
} from './roomRules';
import { patchRoom } from './roomsStore';
import { useRoomAction } from './useRoomAction';
import './RoomPeoplePicker.css';

/**
 * Typing three letters less than 180 ms apart sends one request, for the full text, instead of
 * three.
 */
const SEARCH_DELAY_MS = 180;

/**
 * Kinds that are not listed here fall back to the person icon where the row is built.
 */
const icons: Record<string, typeof Bot> = { bot: Bot, concierge: Handshake };

/**
 * Builds the second line of a row. A bot of Bea's gives three parts, kind, Bea and payer, joined
 * by dots. For the user's own bot the owner is null and is filtered out, which leaves two.
 */
function describeEntry({ kind, ownerIsMe, ownerName, sub }: DirectoryEntry): string {
  if (kind === 'concierge') return translate('r20a.kind_concierge');
  if (kind !== 'bot') return sub ?? translate('r20a.kind_person');
  const owner = ownerIsMe ? null : ownerName;
  return [translate('r20a.kind_bot'), owner, translate('r20a.paid_by_room')]
    .filter(Boolean)
    .join(' · ');
}

/** Searches the directory of people and bots. Responses to earlier queries are ignored. */
function useDirectory(query: string): DirectoryEntry[] {
  const [found, setFound] = useState<DirectoryEntry[]>([]);
  useEffect(() => {
    // Clearing the timer stops a search that has not started. This flag covers one already sent,
    // whose late answer would otherwise replace the results of a newer query.
    let isCurrent = true;
    const update = (entries: DirectoryEntry[]) => isCurrent && setFound(entries);
    // A failed search empties the list, so that results of the previous query do not stay under
    // the new one.
    const search = () => RoomsApi.directory(query).then(update, () => update([]));
    const timer = setTimeout(search, SEARCH_DELAY_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [query]);
  return found;
}

interface RoomPeoplePickerProps {
  room: Room;
  /**
   * Also selects the mode: when it is given, the picker counts as a dialog, focuses the search
   * field and offers member menus.
   */
  onDone?: () => void;
}

/** Finds people and bots and adds them to the room. */
export function RoomPeoplePicker({ room, onDone }: RoomPeoplePickerProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const ownBots = useStore(engine, (state) => state.bots);
  const [query, setQuery] = useState('');
  const [bot, setBot] = useState<DirectoryEntry | null>(null);
  const [unsentLink, setUnsentLink] = useState<string | null>(null);
  const ownName = useInviterName();
  const { isBusy, run } = useRoomAction();
  const found = useDirectory(query);
  const field = useRef<HTMLInputElement>(null);
  const isWindow = onDone !== undefined;
  useEffect(() => {
    if (isWindow) field.current?.focus();
  }, [isWindow]);
  const candidates = findCandidates(query, found, ownBots, room);
  // Used only to word the toast after an owner takes over payment in a room with no budget left.
  const isSpent = roomBudgetState(room.budget) === 'exhausted';

  // The default payer serves people and concierges, who are added straight from the list. Bots
  // pass through the payer step first.
  const add = (entry: DirectoryEntry, payer: RoomPayer = 'room') =>
    run(async () => {
      // If the engine refuses, nothing below runs, so the store is unchanged and the payer step
      // stays open.
      await RoomsApi.addParticipant(room.id, entry, payer);
      const isAsked = entry.kind === 'bot' && needsOwnerConsent(entry, payer);
      const isTakeover = payer === 'bot_owner' && isSpent;
      // Until consent is given, someone else is recorded as payer. If the bot's owner is asked,
      // the room pays for now; if the host has to agree to the room paying, the bot's owner does.
      // Otherwise the chosen payer is stored as it is.
      const initialPayer = needsHostConsent(room, payer) ? 'bot_owner' : payer;
      // Works on the room as it is in the store now, since the `room` prop may have become
      // outdated during the request.
      patchRoom(room.id, (now) => addNewMember(now, entry, isAsked ? 'room' : initialPayer));
      if (isAsked) showToast(t('r20a.consent_sent', { name: entry.ownerName ?? '—' }));
      else showToast(isTakeover ? t('r20a.bp_own_done') : t('r20a.added', { name: entry.name }));
      setBot(null);
      setQuery('');
      onDone?.();
    });

  const invite = (entry: DirectoryEntry) =>
    run(async () => {
      // The inviter's name is saved before the invite goes out; if saving rejects, no invite is
      // sent.
      await ownName.save();
      const link = await RoomsApi.inviteByEmail(room.id, entry);
      setQuery('');
      // A link means that no mail was sent. The early return skips `onDone`, so a dialog stays
      // open to show the link.
      if (link) {
        await copyLink(link);
        return setUnsentLink(link);
      }
      showToast(t('Приглашение отправлено: {value0}', { value0: entry.name }));
      onDone?.();
    });

  // These early returns have to stay below all the hooks, because React needs the same hooks in
  // the same order on every render.
  if (unsentLink) {
    const back = () => setUnsentLink(null);
    return <InviteMailNotSent link={unsentLink} roomName={room.title} onBack={back} />;
  }
  if (bot) {
    return (
      <PayerStep
        bot={bot}
        payers={findPayers(room, bot)}
        host={findHost(room)}
        needsHostConsent={needsHostConsent(room, 'room')}
        isBusy={isBusy}
        onBack={() => setBot(null)}
        onChoose={(payer) => add(bot, payer)}
      />
    );
  }
  return (
    <div className="r20a-picker" data-r20a-picker="">
      <SearchField
        ref={field}
        label={t(room.isAdmin ? 'r20a.find_ph' : 'Найдите своего бота')}
        value={query}
        onChange={setQuery}
      />
      <div className="r20a-picker__list">
        {candidates.map((entry) => {
          // A row for someone already in the room is disabled, unless the user can take over the
          // payment for that entry.
          const isMember = isInRoom(room, entry.id);
          const Icon = entry.email ? Mail : (icons[entry.kind] ?? UserRound);
          return (
            <Row
              key={entry.id}
              data-r20a-candidate={entry.id}
              mark={<Icon aria-hidden="true" />}
              title={
                entry.email
                  ? t('r20a.invite_email', { email: entry.email })
                  : entry.kind === 'bot'
                    ? getHandle(entry)
                    : entry.name
              }
              note={describeEntry(entry)}
              end={isMember && <Check aria-hidden="true" />}
              // Only the dialog shows this menu here. On the access page, the member list below
              // has the same menu.
              actions={
                isWindow && canRemoveMember(room, entry.id) && <MemberMenu room={room} {...entry} />
              }
              press={{
                disabled: (isMember && !canTakeOverPayment(room, entry)) || isBusy,
                onClick: () => {
                  // The email check comes first, because such an entry stands for an address to
                  // invite and must not reach `add`.
                  if (entry.email) void invite(entry);
                  else if (entry.kind === 'bot') setBot(entry);
                  else void add(entry);
                },
              }}
            />
          );
        })}
        {candidates.length === 0 && (
          <p role="status">
            {t(
              room.isAdmin
                ? 'r20a.nothing_found'
                : 'Приглашать людей сюда могут только администраторы. Вы можете добавить своих ботов.',
            )}
          </p>
        )}
      </div>
      {candidates.some(({ email }) => email) && (
        <>
          {ownName.field}
          <SignInCodeNotice />
        </>
      )}
    </div>
  );
}
