/** Functions of neighbours that the root calls, loaded at their first use. */
interface Services {
  /** Each opens the side panel on one of its tabs. */
  sidePanel: {
    openSidePanelFiles(): void;
    openSidePanelActivity(): void;
    openSidePanelComputer(view?: string): void;
    openSidePanelLive(): void;
  };
  /** Opens the live screen of a bot's own computer, or answers "legacy" when there is none. */
  liveScreen: {
    openLiveScreenForBot(botId?: string): Promise<'screen' | 'where' | 'legacy'>;
  };
  /** The way from a link in a security mail to the passkeys in the settings. */
  passkeys: {
    passkeySettingsTarget(hash: string): { tab: string } | null;
    stripPasskeyHash(hash: string): string;
    requestPasskeyFocus(): void;
  };
}

/** An area that is ready puts the import of its module in place of the `null`. */
export const services: { [Name in keyof Services]: (() => Promise<Services[Name]>) | null } = {
  sidePanel: null,
  liveScreen: null,
  passkeys: null,
};
