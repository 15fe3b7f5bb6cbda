import { parsePairingLinkInput } from '../pairing/pairingLink';
import type { PairOutcome } from '../pairing/redeemPairingCode';
import type { createNetworkAdapter } from '../server/createNetworkAdapter';
import type { SecureStorage } from '../server/secureStorage';
import { DEFAULT_TOLVA_CLOUD_ORIGIN, validateTolvaServerOrigin } from '../server/serverOrigin';
import { createElement } from './createElement';
import { createOverlayButton, createOverlayWindow, type OverlayView } from './createOverlayWindow';
import { getActiveLanguage, I18N, setActiveLanguage } from './overlayTexts';
import { placeOverlayButton } from './placeOverlayButton';
import type { ServerTabInputs } from './serverTab';
import './overlay.css';

interface OverlayOptions {
  surface: string;
  /** True in the phone app. Browsers always use the server of their page. */
  isNative: boolean;
  storage: SecureStorage;
  network: Pick<ReturnType<typeof createNetworkAdapter>, 'verifyServerEndpoint'>;
  redeem: (code: string, origin: string | null) => Promise<PairOutcome>;
  signOut: (origin: string) => Promise<void>;
  /** Returns the server whose data the page displays. */
  getPageServer: () => Promise<string | null>;
}

export interface Overlay {
  /**
   * Opens the server tab with a pairing link for the user to confirm. Use it for links that the
   * user did not enter.
   */
  offerPairing(link: string): void;
  showPairingError(code: string): void;
}

const ROOT = 'tolva-mobile-m1-root';

const emptyInputs: ServerTabInputs = { server: null, pairing: '' };

const getErrorText = (error: unknown, fallback: string) =>
  error instanceof Error ? error.message : fallback;

/** Adds the button and the dialog in which the user selects and pairs a server. */
export function mountTolvaMobileOverlay(options: OverlayOptions): Overlay {
  const { surface, isNative, storage, network, redeem, signOut, getPageServer } = options;
  const root = createElement('div', '', { id: ROOT });
  root.dataset.tolvaSurface = surface;
  const inputs: ServerTabInputs = { ...emptyInputs };
  const view: OverlayView = {
    language: getActiveLanguage(),
    tab: isNative ? 'server' : 'about',
    legal: 'LICENSE',
    banner: null,
  };
  let isOpen = false;
  let renderCount = 0;
  /** The distance of the button from the lower edge of the window, or null while it is hidden. */
  let buttonPlace: number | null = null;

  function renderButton(): void {
    root.querySelector('.tm1-pill')?.remove();
    if (buttonPlace === null) return;
    const button = createOverlayButton(view.language, open);
    button.style.setProperty('--tm1-bottom', `${buttonPlace}px`);
    root.prepend(button);
  }

  function change(fields: Partial<OverlayView>): void {
    Object.assign(view, fields);
    if (fields.language) setActiveLanguage(fields.language);
    void render();
  }

  function open(): void {
    isOpen = true;
    change({ banner: null });
  }

  const showBanner = (tone: 'ok' | 'err', text: string) => change({ banner: { tone, text } });

  async function close(): Promise<void> {
    if (isNative && (await storage.getServerOrigin()) === null) return;
    isOpen = false;
    Object.assign(inputs, emptyInputs);
    await render();
    if (!isNative) return;
    // Reloads the page if the user has chosen another server than the one whose data it displays.
    if ((await storage.getServerOrigin()) !== (await getPageServer())) window.location.reload();
  }

  /** Saves the entered server as the current one. Returns true if the server responds. */
  async function verify(): Promise<boolean> {
    try {
      const serverAddress = inputs.server ?? (await storage.getServerOrigin());
      const { origin } = validateTolvaServerOrigin(serverAddress);
      await storage.setServerOrigin(origin);
      inputs.server = null;
      const { ok, errorCode = 'UNREACHABLE' } = await network.verifyServerEndpoint(origin);
      const { verifiedReachable, verifyFailed } = I18N[view.language];
      if (ok) showBanner('ok', `${verifiedReachable}: ${origin}`);
      else showBanner('err', `${verifyFailed} (${errorCode}) — ${origin}`);
      return ok;
    } catch (error) {
      showBanner('err', getErrorText(error, 'UNREACHABLE'));
      return false;
    }
  }

  /**
   * Whether the entered code can be sent to a server. A code without a link is for the server in
   * the address field, which must be reachable.
   */
  async function hasServerForCode(): Promise<boolean> {
    // Browsers always pair with the server of their page.
    if (!isNative) return true;
    const address = inputs.server ?? (await storage.getServerOrigin()) ?? '';
    if (address.trim() === '') showBanner('err', I18N[view.language].serverMissing);
    else if (inputs.server === null || (await verify())) return true;
    return false;
  }

  async function pair(): Promise<void> {
    try {
      const target = parsePairingLinkInput(inputs.pairing);
      if (target?.serverOrigin === null && !(await hasServerForCode())) return;
      const outcome = target && (await redeem(target.code, target.serverOrigin));
      if (outcome?.ok) return window.location.reload();
      showBanner(
        'err',
        outcome ? `Pairing refused: ${outcome.error}` : 'ERR_INVALID_PAIRING_INPUT',
      );
    } catch (error) {
      showBanner('err', getErrorText(error, 'Pairing refused'));
    }
  }

  async function render(): Promise<void> {
    renderCount += 1;
    const renderNumber = renderCount;
    const chosenServer = await storage.getServerOrigin();
    const origin = chosenServer ?? (isNative ? null : DEFAULT_TOLVA_CLOUD_ORIGIN);
    const paired = origin && (await storage.getSessionMeta(origin).catch(() => null));
    if (renderNumber !== renderCount) return;
    const field = document.activeElement;
    const name = root.contains(field) && field instanceof HTMLInputElement ? field.ariaLabel : null;
    root.replaceChildren();
    renderButton();
    if (!isOpen) return;
    const modal = createOverlayWindow({
      view,
      isNative,
      inputs,
      origin,
      // Without a server the phone app has no page to show behind this dialog.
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
    // Each rendering creates new fields, so the focus is set again on the field that had it.
    for (const input of modal.querySelectorAll('input'))
      if (input.ariaLabel === name) input.focus();
  }

  /** The client can change the language of the page at any time. */
  function followPageLanguage(): void {
    const language = document.documentElement.lang === 'ru' ? 'ru' : 'en';
    if (language === view.language) return;
    view.language = language;
    void render();
  }

  async function mount(): Promise<void> {
    document.body.append(root);
    new MutationObserver(followPageLanguage).observe(document.documentElement, {
      attributeFilter: ['lang'],
    });
    placeOverlayButton((place) => {
      buttonPlace = place;
      renderButton();
    });
    // Without a server the phone app can show only this dialog.
    if (isNative && (await storage.getServerOrigin()) === null) isOpen = true;
    await render();
  }
  if (document.readyState === 'loading') {
    document.addEventListener('DOMContentLoaded', () => void mount(), { once: true });
  } else {
    void mount();
  }

  function show(banner: OverlayView['banner']): void {
    isOpen = true;
    change({ tab: 'server', banner });
  }
  return {
    offerPairing(link) {
      inputs.pairing = link;
      show(null);
    },
    showPairingError: (code) => show({ tone: 'err', text: `Pairing refused: ${code}` }),
  };
}
