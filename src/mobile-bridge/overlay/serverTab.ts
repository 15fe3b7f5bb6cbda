import { parsePairingLinkInput } from '../pairing/pairingLink';
import type { SessionMeta } from '../server/secureStorage';
import { DEFAULT_TOLVA_CLOUD_ORIGIN, FALLBACK_TOLVA_CLOUD_ORIGIN } from '../server/serverOrigin';
import { createButton, createElement } from './createElement';
import type { Texts } from './overlayTexts';

/** The values of the two fields. They are kept when the tab is rendered again. */
export interface ServerTabInputs {
  /**
   * The new address. Null until the user changes it. The field shows the current server until
   * then.
   */
  server: string | null;
  pairing: string;
}

export interface ServerTabOptions {
  texts: Texts;
  /** True in the phone app, which keeps its credential in the phone's own secure storage. */
  isNative: boolean;
  inputs: ServerTabInputs;
  origin: string | null;
  paired: SessionMeta | null;
  onVerify: () => void;
  onPair: () => void;
  onSignOut: () => void;
}

/** Names the server of the pairing link, so that the user sees it before anything is sent. */
function getPairLabel(texts: Texts, input: string): string {
  try {
    const serverOrigin = parsePairingLinkInput(input)?.serverOrigin;
    return serverOrigin ? `${texts.pairWith} ${new URL(serverOrigin).host}` : texts.pairConnectBtn;
  } catch {
    return texts.pairConnectBtn;
  }
}

/** Disables the button, shows `busyLabel` on it and runs the action. */
function runWithBusyLabel(button: HTMLButtonElement, busyLabel: string, action: () => void): void {
  button.disabled = true;
  button.textContent = busyLabel;
  action();
}

/** The phone's keyboard has a "Go" key instead of a submit button. */
const clickOnEnter = (button: HTMLButtonElement) => (event: KeyboardEvent) => {
  if (event.key === 'Enter' && !event.isComposing) button.click();
};

export function createServerTab(options: ServerTabOptions): HTMLElement {
  const { texts, isNative, inputs, origin, paired, onVerify, onPair, onSignOut } = options;

  const server = createElement('input', 'tm1-input', {
    type: 'url',
    value: inputs.server ?? origin ?? '',
    placeholder: texts.serverInputPlaceholder,
    ariaLabel: texts.serverSection,
    spellcheck: false,
    autocapitalize: 'none',
    oninput: () => {
      inputs.server = server.value;
    },
    onkeydown: (event) => clickOnEnter(verify)(event),
  });
  const preset = (address: string | null, label: string) =>
    address &&
    createButton(
      'tm1-chip',
      label,
      () => {
        inputs.server = address;
        server.value = address;
      },
      address === origin,
    );
  const verify = createButton('tm1-btn tm1-btn--primary', texts.verifyAndSave, () =>
    runWithBusyLabel(verify, texts.verifying, onVerify),
  );

  const pair = createButton('tm1-btn tm1-btn--primary', getPairLabel(texts, inputs.pairing), () => {
    if (inputs.pairing.trim()) runWithBusyLabel(pair, texts.pairingBusy, onPair);
  });
  const pairing = createElement('input', 'tm1-input', {
    type: 'text',
    value: inputs.pairing,
    placeholder: texts.pairPlaceholder,
    ariaLabel: texts.pairSection,
    autocomplete: 'off',
    autocapitalize: 'none',
    spellcheck: false,
    oninput: () => {
      inputs.pairing = pairing.value;
      pair.textContent = getPairLabel(texts, pairing.value);
    },
    onkeydown: clickOnEnter(pair),
  });

  return createElement(
    'div',
    'tm1-body',
    {},
    createElement('h3', 'tm1-h3', {}, texts.serverSection),
    createElement(
      'div',
      'tm1-presets',
      {},
      preset(DEFAULT_TOLVA_CLOUD_ORIGIN, texts.presetLiveCloud),
      preset(FALLBACK_TOLVA_CLOUD_ORIGIN, texts.presetCanonicalCloud),
    ),
    server,
    verify,
    paired &&
      createElement(
        'div',
        'tm1-paired',
        {},
        createElement(
          'span',
          '',
          {},
          `${texts.pairedAs}: ${paired.serverName} (${paired.serverOrigin})`,
        ),
        createButton('tm1-btn tm1-btn--ghost', texts.disconnectBtn, onSignOut),
      ),
    createElement('h3', 'tm1-h3', {}, texts.pairSection),
    pairing,
    pair,
    isNative && createElement('p', 'tm1-foot', {}, texts.securityFoot),
  );
}
