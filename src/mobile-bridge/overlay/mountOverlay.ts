import { parsePairingLinkInput } from '../pairing/pairingLink';
import type { PairOutcome } from '../pairing/redeem';
import type { createNetworkAdapter } from '../server/network';
import { DEFAULT_TOLVA_CLOUD_ORIGIN, validateTolvaServerOrigin } from '../server/origin';
import type { SecureStorage } from '../server/secureStorage';
import { draw } from './draw';
import { drawPill, drawWindow, type View } from './drawWindow';
import { keepAway } from './keepAway';
import type { Typed } from './serverTab';
import { getActiveLanguage, I18N, setActiveLanguage } from './texts';
import './overlay.css';

interface Options {
  surface: string;
  /** In the phone app; elsewhere the page has its server whatever this window says. */
  isNative: boolean;
  storage: SecureStorage;
  network: Pick<ReturnType<typeof createNetworkAdapter>, 'verifyServerEndpoint'>;
  redeem: (code: string, origin: string | null) => Promise<PairOutcome>;
  signOut: (origin: string) => Promise<void>;
  /** The server that the page under the overlay belongs to. */
  serverOfPage: () => Promise<string | null>;
}

export interface Overlay {
  /** Opens the server tab with a pairing link that the person has not asked for, to be confirmed. */
  offerPairing(link: string): void;
  tellFailure(code: string): void;
}

const ROOT = 'tolva-mobile-m1-root';

const nothingTyped: Typed = { server: null, pairing: '' };

const textOf = (error: unknown, otherwise: string) =>
  error instanceof Error ? error.message : otherwise;

/** The button over the page by which a phone finds its server, and the window behind it. */
export function mountTolvaMobileOverlay(options: Options): Overlay {
  const { surface, isNative, storage, network, redeem, signOut, serverOfPage } = options;
  const root = draw('div', '', { id: ROOT });
  root.dataset.tolvaSurface = surface;
  const typed: Typed = { ...nothingTyped };
  const view: View = {
    language: getActiveLanguage(),
    tab: isNative ? 'server' : 'about',
    legal: 'LICENSE',
    banner: null,
  };
  let isOpen = false;
  let drawn = 0;

  function change(fields: Partial<View>): void {
    Object.assign(view, fields);
    if (fields.language) setActiveLanguage(fields.language);
    void render();
  }

  function open(): void {
    isOpen = true;
    change({ banner: null });
  }

  const tell = (tone: 'ok' | 'err', text: string) => change({ banner: { tone, text } });

  async function close(): Promise<void> {
    if (isNative && (await storage.getServerOrigin()) === null) return;
    isOpen = false;
    Object.assign(typed, nothingTyped);
    await render();
    if (!isNative) return;
    // What the page shows belongs to another server than the chosen one.
    if ((await storage.getServerOrigin()) !== (await serverOfPage())) window.location.reload();
  }

  /** Answers whether the server that stands in the field is there. It is the one in use from now on. */
  async function verify(): Promise<boolean> {
    try {
      const wanted = typed.server ?? (await storage.getServerOrigin());
      const { origin } = validateTolvaServerOrigin(wanted);
      await storage.setServerOrigin(origin);
      typed.server = null;
      const { ok, errorCode = 'UNREACHABLE' } = await network.verifyServerEndpoint(origin);
      const { verifiedReachable, verifyFailed } = I18N[view.language];
      if (ok) tell('ok', `${verifiedReachable}: ${origin}`);
      else tell('err', `${verifyFailed} (${errorCode}) — ${origin}`);
      return ok;
    } catch (error) {
      tell('err', textOf(error, 'UNREACHABLE'));
      return false;
    }
  }

  /** A code alone is for the server whose address stands above it. */
  async function findServerOfCode(): Promise<boolean> {
    // A browser signs in where its page is from.
    if (!isNative) return true;
    const address = typed.server ?? (await storage.getServerOrigin()) ?? '';
    if (address.trim() === '') tell('err', I18N[view.language].serverMissing);
    else if (typed.server === null || (await verify())) return true;
    return false;
  }

  async function pair(): Promise<void> {
    try {
      const target = parsePairingLinkInput(typed.pairing);
      if (target?.serverOrigin === null && !(await findServerOfCode())) return;
      const outcome = target && (await redeem(target.code, target.serverOrigin));
      if (outcome?.ok) return window.location.reload();
      tell('err', outcome ? `Pairing refused: ${outcome.error}` : 'ERR_INVALID_PAIRING_INPUT');
    } catch (error) {
      tell('err', textOf(error, 'Pairing refused'));
    }
  }

  async function render(): Promise<void> {
    drawn += 1;
    const own = drawn;
    const known = await storage.getServerOrigin();
    const origin = known ?? (isNative ? null : DEFAULT_TOLVA_CLOUD_ORIGIN);
    const paired = origin && (await storage.getSessionMeta(origin).catch(() => null));
    if (own !== drawn) return;
    const field = document.activeElement;
    const name = root.contains(field) && field instanceof HTMLInputElement ? field.ariaLabel : null;
    root.replaceChildren(drawPill(view.language, open));
    if (!isOpen) return;
    const modal = drawWindow({
      view,
      typed,
      origin,
      // Without a server a phone has nothing behind this window.
      canClose: !isNative || origin !== null,
      paired: paired || null,
      onChange: change,
      onClose: close,
      onVerify: verify,
      onPair: pair,
      onSignOut: () => {
        if (!origin) return;
        void signOut(origin).then(() => {
          if (isNative) window.location.reload();
          else change({ banner: null });
        });
      },
    });
    root.append(modal);
    modal.showModal();
    // Who was writing goes on there.
    for (const input of modal.querySelectorAll('input'))
      if (input.ariaLabel === name) input.focus();
  }

  async function mount(): Promise<void> {
    document.body.append(root);
    keepAway(root);
    // A phone without a server has nothing else to show.
    if (isNative && (await storage.getServerOrigin()) === null) isOpen = true;
    await render();
  }
  if (document.readyState === 'loading') {
    document.addEventListener('DOMContentLoaded', () => void mount(), { once: true });
  } else {
    void mount();
  }

  function show(banner: View['banner']): void {
    isOpen = true;
    change({ tab: 'server', banner });
  }
  return {
    offerPairing(link) {
      typed.pairing = link;
      show(null);
    },
    tellFailure: (code) => show({ tone: 'err', text: `Pairing refused: ${code}` }),
  };
}
