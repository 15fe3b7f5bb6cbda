/*
 * Gives a client room the handshake icon and any other kind the hash sign, and lists the presets
 * for a new room, whose titles and notes are keys such as `r20a.p_team` rather than finished text.
 */
import { Handshake, Hash, House, type LucideIcon, UsersRound } from 'lucide-react';
import type { RoomKind, RoomPreset } from '../../engine/records/roomTypes';

export const roomKindIcon = (kind: RoomKind): LucideIcon =>
  kind === 'client_room' ? Handshake : Hash;

interface PresetChoice {
  id: RoomPreset;
  Icon: LucideIcon;
  title: string;
  note: string;
}

/** The kinds of rooms that a user can create. */
export const roomPresets: readonly PresetChoice[] = [
  { id: 'family', Icon: House, title: 'r20a.p_family', note: 'r20a.p_family_sub' },
  { id: 'team', Icon: UsersRound, title: 'r20a.p_team', note: 'r20a.p_team_sub' },
  { id: 'client', Icon: Handshake, title: 'r20a.p_client', note: 'r20a.p_client_sub' },
];
