import type { NativePlatform } from '../nativePlatform';
import { needsReload, switchWorkspace } from '../outbox/switchWorkspace';
import type { Overlay } from '../overlay/mountOverlay';
import { getActiveLanguage, I18N } from '../overlay/overlayTexts';
import { parsePairingLinkInput, scrubLocationPairingHash } from '../pairing/pairingLink';
import { type PairOutcome, redeemPairingCode } from '../pairing/redeemPairingCode';
import type { SecureStorage } from '../server/secureStorage';
import { sendServerRequest } from '../server/sendServerRequest';
import { createEngineFetch } from './createEngineFetch';
import { createNativeEventSource } from './createNativeEventSource';
import { createSocketProxy } from './createSocketProxy';
import { createStreamUrlGetter } from './createStreamUrl';
import { interceptDownloadLinks } from './interceptDownloadLinks';
import { interceptMediaSources } from './interceptMediaSources';

/** Shows a toast that the file could not be downloaded. The client displays it. */
function showDownloadError(): void {
  const detail = { id: Date.now(), text: I18N[getActiveLanguage()].noFile };
  window.dispatchEvent(new CustomEvent('tolva:r20a-toast', { detail }));
}

/**
 * Replaces `fetch`, `EventSource`, `WebSocket`, media sources and download links of the page with
 * versions that use the paired server.
 */
export function installTolvaMobileTransport(
  native: NativePlatform,
  storage: SecureStorage,
  onPairingChanged: () => void,
) {
  const pairingCode = scrubLocationPairingHash();

  /** Read only once, because the displayed data belongs to this server until the page reloads. */
  const server = storage.getServerOrigin();
  // This only fails if the browser's database cannot be opened. There are then no unsent messages
  // that could go to the wrong server, so the error is ignored.
  const workspaceReady = switchWorkspace().catch(() => {});
  const pageServer = Promise.all([server, workspaceReady]).then(([origin]) => {
    if (!needsReload(origin)) return origin;
    window.location.reload();
    return new Promise<never>(() => {});
  });
  const getPageServer = () => pageServer;

  const getStreamUrl = createStreamUrlGetter(native.http, storage, getPageServer);
  const sockets = createSocketProxy(window.WebSocket, getStreamUrl);
  const pageFetch = window.fetch.bind(window);
  window.fetch = createEngineFetch({
    native,
    storage,
    getPageServer,
    getStreamUrl,
    prepareSocket: sockets.prepare,
    onPairingChanged,
    pageFetch,
  });
  window.EventSource = createNativeEventSource(window.EventSource, getStreamUrl);
  window.WebSocket = sockets.WebSocket;
  interceptMediaSources(window.fetch);
  interceptDownloadLinks(window.fetch, showDownloadError);

  async function redeem(code: string, origin?: string | null): Promise<PairOutcome> {
    const outcome = await redeemPairingCode(native, storage, code, origin);
    if (outcome.ok) onPairingChanged();
    return outcome;
  }

  /**
   * Ends the session on the server if it is reachable. The phone deletes its credential in any
   * case.
   */
  async function signOut(origin: string): Promise<void> {
    const credential = await storage.getDeviceCredential(origin);
    const requestOptions = { seconds: 15, credential, body: {} };
    await sendServerRequest(native.http, `${origin}/api/auth/logout`, requestOptions).catch(
      () => {},
    );
    await storage.clearDeviceCredential(origin);
    onPairingChanged();
  }

  /**
   * Uses the pairing code from the page's address. If the phone is already paired, the user has
   * to confirm it first.
   */
  async function redeemPageCode(code: string, overlay: Overlay): Promise<void> {
    const origin = await server;
    if (!origin || (await storage.getDeviceCredential(origin))) return overlay.offerPairing(code);
    const outcome = await redeem(code);
    if (outcome.ok) window.location.reload();
    else overlay.showPairingError(outcome.error);
  }

  return {
    getPageServer,
    redeem,
    signOut,
    /** Any website can open an app link, so the user must confirm the pairing. */
    receiveLinks(overlay: Overlay): void {
      native.onAppLink((link) => {
        try {
          if (parsePairingLinkInput(link)) overlay.offerPairing(link);
        } catch {
          // Ignores links to servers that are not allowed.
        }
      });
      if (pairingCode) void redeemPageCode(pairingCode, overlay);
    },
  };
}
