import type { NativePlatform } from '../native';
import { enterWorkspace, isLeftBehind } from '../outbox/workspaces';
import type { Overlay } from '../overlay/mountOverlay';
import { getActiveLanguage, I18N } from '../overlay/texts';
import { parsePairingLinkInput, scrubLocationPairingHash } from '../pairing/pairingLink';
import { type PairOutcome, redeemPairingCode } from '../pairing/redeem';
import { askServer } from '../server/askServer';
import type { SecureStorage } from '../server/secureStorage';
import { createEngineFetch } from './engineCalls';
import { leadLinksToServer } from './links';
import { createNativeEventSource } from './NativeEventSource';
import { leadPicturesToServer } from './pictures';
import { leadSocketsToServer } from './sockets';
import { createStreamAddress } from './streamTicket';

/** The client shows such a text for a moment. */
function tellNoFile(): void {
  const detail = { id: Date.now(), text: I18N[getActiveLanguage()].noFile };
  window.dispatchEvent(new CustomEvent('tolva:r20a-toast', { detail }));
}

/** Puts the ways to the paired server in the place of the page's own. */
export function installTolvaMobileTransport(
  native: NativePlatform,
  storage: SecureStorage,
  onPairingChanged: () => void,
) {
  const codeOfAddress = scrubLocationPairingHash();

  /** Stays the same for as long as the page: what is on the screen belongs to that server. */
  const server = storage.getServerOrigin();
  // Without a database there are no messages that could go astray.
  const entered = enterWorkspace().catch(() => {});
  const settled = Promise.all([server, entered]).then(([origin]) => {
    if (!isLeftBehind(origin)) return origin;
    window.location.reload();
    return new Promise<never>(() => {});
  });
  const serverOfPage = () => settled;

  const streamAddress = createStreamAddress(native.http, storage, serverOfPage);
  const sockets = leadSocketsToServer(window.WebSocket, streamAddress);
  const pageFetch = window.fetch.bind(window);
  window.fetch = createEngineFetch({
    native,
    storage,
    serverOfPage,
    streamAddress,
    prepareSocket: sockets.prepare,
    onPairingChanged,
    pageFetch,
  });
  window.EventSource = createNativeEventSource(window.EventSource, streamAddress);
  window.WebSocket = sockets.WebSocket;
  leadPicturesToServer(window.fetch);
  leadLinksToServer(window.fetch, tellNoFile);

  async function redeem(code: string, origin?: string | null): Promise<PairOutcome> {
    const outcome = await redeemPairingCode(native, storage, code, origin);
    if (outcome.ok) onPairingChanged();
    return outcome;
  }

  /** The server ends the session, if it can be reached; the phone forgets it in any case. */
  async function signOut(origin: string): Promise<void> {
    const credential = await storage.getDeviceCredential(origin);
    const asked = { seconds: 15, credential, body: {} };
    await askServer(native.http, `${origin}/api/auth/logout`, asked).catch(() => {});
    await storage.clearDeviceCredential(origin);
    onPairingChanged();
  }

  /** A phone that belongs to nobody yet takes the code it was opened with; else its owner decides. */
  async function redeemCodeOfAddress(code: string, overlay: Overlay): Promise<void> {
    const origin = await server;
    if (!origin || (await storage.getDeviceCredential(origin))) return overlay.offerPairing(code);
    const outcome = await redeem(code);
    if (outcome.ok) window.location.reload();
    else overlay.tellFailure(outcome.error);
  }

  return {
    serverOfPage,
    redeem,
    signOut,
    /** Anybody can make the phone open a link, so its owner confirms where it leads. */
    receiveLinks(overlay: Overlay): void {
      native.onAppLink((link) => {
        try {
          if (parsePairingLinkInput(link)) overlay.offerPairing(link);
        } catch {
          // A link to a server that the phone would refuse.
        }
      });
      if (codeOfAddress) void redeemCodeOfAddress(codeOfAddress, overlay);
    },
  };
}
