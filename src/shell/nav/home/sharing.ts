export interface RoomsStoreState {
  available: boolean;
  scope: 'me' | 'team';
}

/** What the home sheet needs of the shared rooms. */
export interface Rooms<State extends RoomsStoreState = RoomsStoreState> {
  useRoomsStore(): State;
  /** There is a room that is not private. */
  hasSharedRooms(state: State): boolean;
  hasUnreadRooms(state: State): boolean;
  /** Also closes an open room when the scope is "me". */
  setRoomsScope(scope: 'me' | 'team'): void;
  openRoomsView(request: { view: string }): void;
}

/** What the home sheet needs of the catalogue of private bots. */
export interface BotCatalog {
  useBotCatalog(): { available: boolean; items: unknown[] };
  privateBotsNeedingCode(items: unknown[]): unknown[];
}

/** The area of sharing puts its functions in place of the `null`s; the controls then appear. */
export const sharing: { rooms: Rooms | null; catalog: BotCatalog | null } = {
  rooms: null,
  catalog: null,
};
