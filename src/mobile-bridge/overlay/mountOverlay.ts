import { parsePairingLinkInput } from '../pairing/pairingLink';
import type { PairOutcome } from '../pairing/redeem';
import type { createNetworkAdapter } from '../server/network';
import { validateTolvaServerOrigin } from '../server/origin';
import type { SecureStorage, SessionMeta } from '../server/secureStorage';
import { draw, drawBadge, drawButton } from './draw';
import { drawLegalTab, type LegalDocument } from './legalTab';
import { drawServerTab, type Typed } from './serverTab';
import { getActiveLanguage, I18N, type Language, setActiveLanguage } from './texts';
import './overlay.css';

interface Options {
  surface: string;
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
  const { surface, storage, network, redeem, signOut, serverOfPage } = options;
  const root = draw('div', '', { id: ROOT });
  root.dataset.tolvaSurface = surface;
  const typed: Typed = { ...nothingTyped };
  let language = getActiveLanguage();
  let isOpen = false;
  let tab: 'server' | 'about' = 'server';
  let legal: LegalDocument = 'LICENSE';
  let banner: { tone: 'ok' | 'err'; text: string } | null = null;
  let drawn = 0;

  function change(act: () => void): () => void {
    return () => {
      act();
      void render();
    };
  }

  const open = change(() => {
    isOpen = true;
    banner = null;
  });

  async function close(): Promise<void> {
    if ((await storage.getServerOrigin()) === null) return;
    isOpen = false;
    Object.assign(typed, nothingTyped);
    await render();
    // What the page shows belongs to another server than the chosen one.
    if ((await storage.getServerOrigin()) !== (await serverOfPage())) window.location.reload();
  }

  async function verify(): Promise<void> {
    try {
      const wanted = typed.server ?? (await storage.getServerOrigin());
      const { origin } = validateTolvaServerOrigin(wanted);
      await storage.setServerOrigin(origin);
      typed.server = null;
      const { ok, errorCode = 'UNREACHABLE' } = await network.verifyServerEndpoint(origin);
      const { verifiedReachable, verifyFailed } = I18N[language];
      banner = ok
        ? { tone: 'ok', text: `${verifiedReachable}: ${origin}` }
        : { tone: 'err', text: `${verifyFailed} (${errorCode}) — ${origin}` };
    } catch (error) {
      banner = { tone: 'err', text: textOf(error, 'UNREACHABLE') };
    }
    await render();
  }

  async function pair(): Promise<void> {
    try {
      const target = parsePairingLinkInput(typed.pairing);
      const outcome = target && (await redeem(target.code, target.serverOrigin));
      if (outcome?.ok) return window.location.reload();
      const text = outcome ? `Pairing refused: ${outcome.error}` : 'ERR_INVALID_PAIRING_INPUT';
      banner = { tone: 'err', text };
    } catch (error) {
      banner = { tone: 'err', text: textOf(error, 'Pairing refused') };
    }
    await render();
  }

  function drawPill(): HTMLElement {
    const texts = I18N[language];
    return draw(
      'button',
      'tm1-pill',
      { type: 'button', ariaLabel: texts.modalTitle, onclick: open },
      drawBadge(),
      draw('span', 'tm1-pill__brand', {}, texts.pillLabel),
      draw('span', 'tm1-pill__lang', {}, language.toUpperCase()),
    );
  }

  function drawTopBar(): HTMLElement {
    const texts = I18N[language];
    const tabButton = (name: typeof tab, label: string) => {
      const choose = change(() => {
        tab = name;
        banner = null;
      });
      return drawButton('tm1-tab', label, choose, tab === name);
    };
    const languageButton = (name: Language) => {
      const choose = change(() => {
        language = name;
        setActiveLanguage(name);
      });
      return drawButton('tm1-lang__btn', name.toUpperCase(), choose, language === name);
    };
    const tabs = [tabButton('server', texts.tabServer), tabButton('about', texts.tabAbout)];
    return draw(
      'div',
      'tm1-topbar',
      {},
      draw('div', 'tm1-tabs', {}, ...tabs),
      draw('div', 'tm1-lang', {}, languageButton('en'), languageButton('ru')),
    );
  }

  function drawModal(origin: string | null, paired: SessionMeta | null): HTMLDialogElement {
    const texts = I18N[language];
    const closeButton = drawButton('tm1-btn tm1-btn--ghost', texts.close, close);
    const body =
      tab === 'server'
        ? drawServerTab({
            texts,
            typed,
            origin,
            paired,
            onVerify: verify,
            onPair: pair,
            onSignOut: () => {
              if (origin) void signOut(origin).then(() => window.location.reload());
            },
          })
        : drawLegalTab(texts, legal, (name) => change(() => (legal = name))());
    const modal = draw(
      'div',
      'tm1-modal',
      {},
      draw(
        'div',
        'tm1-header',
        {},
        draw('h2', 'tm1-header__title', {}, drawBadge(), texts.modalTitle),
        // Without a server there is nothing behind this window.
        origin && closeButton,
      ),
      drawTopBar(),
      banner && draw('p', `tm1-banner tm1-banner--${banner.tone}`, { role: 'status' }, banner.text),
      body,
    );
    const backdrop = draw(
      'dialog',
      'tm1-backdrop',
      {
        ariaLabel: texts.modalTitle,
        onclick: ({ target }) => void (target === backdrop && close()),
        // Its own way to close knows nothing of the state here.
        oncancel: (event) => {
          event.preventDefault();
          void close();
        },
      },
      modal,
    );
    return backdrop;
  }

  async function render(): Promise<void> {
    drawn += 1;
    const own = drawn;
    const origin = await storage.getServerOrigin();
    const paired = origin && (await storage.getSessionMeta(origin).catch(() => null));
    if (own !== drawn) return;
    root.replaceChildren(drawPill());
    if (isOpen) {
      const modal = drawModal(origin, paired || null);
      root.append(modal);
      modal.showModal();
    }
  }

  async function mount(): Promise<void> {
    document.body.append(root);
    // A phone without a server has nothing else to show.
    if ((await storage.getServerOrigin()) === null) isOpen = true;
    await render();
  }
  if (document.readyState === 'loading') {
    document.addEventListener('DOMContentLoaded', () => void mount(), { once: true });
  } else {
    void mount();
  }

  function show(text: string | null): void {
    isOpen = true;
    tab = 'server';
    banner = text === null ? null : { tone: 'err', text };
    void render();
  }
  return {
    offerPairing(link) {
      typed.pairing = link;
      show(null);
    },
    tellFailure: (code) => show(`Pairing refused: ${code}`),
  };
}
