import { parsePairingLinkInput } from '../pairing/pairingLink';
import { DEFAULT_TOLVA_CLOUD_ORIGIN, FALLBACK_TOLVA_CLOUD_ORIGIN } from '../server/origin';
import type { SessionMeta } from '../server/secureStorage';
import { draw, drawButton } from './draw';
import type { Texts } from './texts';

/** What stands in the two fields outlasts every redrawing. */
export interface Typed {
  /** Null shows the server in use. */
  server: string | null;
  pairing: string;
}

export interface ServerTab {
  texts: Texts;
  typed: Typed;
  origin: string | null;
  paired: SessionMeta | null;
  onVerify: () => void;
  onPair: () => void;
  onSignOut: () => void;
}

/** Says whose server the phone will belong to before anything is sent there. */
function pairLabel(texts: Texts, input: string): string {
  try {
    const named = parsePairingLinkInput(input)?.serverOrigin;
    return named ? `${texts.pairWith} ${new URL(named).host}` : texts.pairConnectBtn;
  } catch {
    return texts.pairConnectBtn;
  }
}

/** Disabled, with a text that says what it is busy with. */
function press(button: HTMLButtonElement, busy: string, act: () => void): void {
  button.disabled = true;
  button.textContent = busy;
  act();
}

/** The keyboard of a phone ends a line with "Go". */
const pressOnEnter = (button: HTMLButtonElement) => (event: KeyboardEvent) => {
  if (event.key === 'Enter' && !event.isComposing) button.click();
};

export function drawServerTab(tab: ServerTab): HTMLElement {
  const { texts, typed, origin, paired, onVerify, onPair, onSignOut } = tab;

  const server = draw('input', 'tm1-input', {
    type: 'url',
    value: typed.server ?? origin ?? '',
    placeholder: texts.serverInputPlaceholder,
    ariaLabel: texts.serverSection,
    spellcheck: false,
    autocapitalize: 'none',
    oninput: () => {
      typed.server = server.value;
    },
    onkeydown: (event) => pressOnEnter(verify)(event),
  });
  const preset = (address: string | null, label: string) =>
    address &&
    drawButton(
      'tm1-chip',
      label,
      () => {
        typed.server = address;
        server.value = address;
      },
      address === origin,
    );
  const verify = drawButton('tm1-btn tm1-btn--primary', texts.verifyAndSave, () =>
    press(verify, texts.verifying, onVerify),
  );

  const pair = drawButton('tm1-btn tm1-btn--primary', pairLabel(texts, typed.pairing), () => {
    if (typed.pairing.trim()) press(pair, texts.pairingBusy, onPair);
  });
  const pairing = draw('input', 'tm1-input', {
    type: 'text',
    value: typed.pairing,
    placeholder: texts.pairPlaceholder,
    ariaLabel: texts.pairSection,
    autocomplete: 'off',
    autocapitalize: 'none',
    spellcheck: false,
    oninput: () => {
      typed.pairing = pairing.value;
      pair.textContent = pairLabel(texts, pairing.value);
    },
    onkeydown: pressOnEnter(pair),
  });

  return draw(
    'div',
    'tm1-body',
    {},
    draw('h3', 'tm1-h3', {}, texts.serverSection),
    draw(
      'div',
      'tm1-presets',
      {},
      preset(DEFAULT_TOLVA_CLOUD_ORIGIN, texts.presetLiveCloud),
      preset(FALLBACK_TOLVA_CLOUD_ORIGIN, texts.presetCanonicalCloud),
    ),
    server,
    verify,
    paired &&
      draw(
        'div',
        'tm1-paired',
        {},
        draw('span', '', {}, `${texts.pairedAs}: ${paired.serverName} (${paired.serverOrigin})`),
        drawButton('tm1-btn tm1-btn--ghost', texts.disconnectBtn, onSignOut),
      ),
    draw('h3', 'tm1-h3', {}, texts.pairSection),
    pairing,
    pair,
    draw('p', 'tm1-foot', {}, texts.securityFoot),
  );
}
