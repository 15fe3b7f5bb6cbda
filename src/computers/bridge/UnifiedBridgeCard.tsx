import {
  type FocusEvent,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { onPageEvent } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { BrandMark } from '../../shell/kit/BrandMark';
import { Pill } from '../../shell/kit/Pill';
import {
  BridgeError,
  CodeStep,
  ConnectStep,
  PermissionsStep,
  SwitchingStep,
  TakeOverStep,
} from './BridgeSetupSteps';
import { takePendingBridgeCode } from './bridgeDeepLinks';
import { bridgeChipLabel, bridgeChipState } from './bridgeStatus';
import { bridgeHostName } from './bridgeUrls';
import { LinkedComputer } from './LinkedComputer';
import { type BridgeCard, useBridgeCard } from './useBridgeCard';
import '../../settings/layout/settings.css';
import './BridgeHeaderChip.css';
import './UnifiedBridgeCard.css';

const HIGHLIGHT_MS = 2400;
/** The settings page needs this time to render before the card can be scrolled into view. */
const SCROLL_DELAY_MS = 80;

/** Scrolls the card into view after a deep link and highlights it for a moment. */
function useDeepLinkHighlight() {
  const frame = useRef<HTMLElement>(null);
  const [links, setLinks] = useState(0);
  useEffect(() => {
    const show = () => {
      takePendingBridgeCode();
      frame.current?.scrollIntoView?.({ block: 'start', behavior: 'smooth' });
      setLinks((count) => count + 1);
    };
    const timer = takePendingBridgeCode() ? setTimeout(show, SCROLL_DELAY_MS) : undefined;
    const stop = onPageEvent('tolva:r19f-focus-bridge', show);
    return () => {
      clearTimeout(timer);
      stop();
    };
  }, []);
  useEffect(() => {
    if (links === 0) return;
    const timer = setTimeout(() => setLinks(0), HIGHLIGHT_MS);
    return () => clearTimeout(timer);
  }, [links]);
  return { frame, isMarked: links > 0 };
}

/** Moves the focus to the card when a step disappears together with its focused button. */
function useKeepFocus(frame: RefObject<HTMLElement | null>) {
  const hasFocus = useRef(false);
  useLayoutEffect(() => {
    const { activeElement, body } = document;
    // The focus moves to the body when the focused button is removed. The card then takes it, but
    // only if it had the focus before.
    if (activeElement !== body) hasFocus.current = !!frame.current?.contains(activeElement);
    else if (hasFocus.current) frame.current?.focus({ preventScroll: true });
  });
  return {
    onFocus: () => {
      hasFocus.current = true;
    },
    onBlur: ({ target }: FocusEvent) => {
      hasFocus.current = target.matches(':disabled');
    },
  };
}

function Head({ card: { status, phase } }: { card: BridgeCard }) {
  const { t } = useI18n();
  const state = status && bridgeChipState(status);
  return (
    <header className="ub19f-top">
      <BrandMark />
      <div>
        <span className="eyebrow">{t('Tolva.app · встроенный Bridge')}</span>
        <h3>{t('Подключить этот компьютер к Tolva Cloud')}</h3>
      </div>
      {state && (
        <span className={`ub19f-state ub19f-state--${state}`} data-ub19f-state={state}>
          <i className="ub19f-dot" />
          {bridgeChipLabel(state)}
        </span>
      )}
      {!state && phase === 'disconnected' && <Pill tone="muted">{t('Не подключено')}</Pill>}
      <p>
        {t(
          'Одно приложение для всего: боты на {value0} видят экран и работают на этом компьютере. Права macOS выдаются один раз — Tolva.app.',
          { value0: bridgeHostName() },
        )}
      </p>
    </header>
  );
}

function Body({ card }: { card: BridgeCard }) {
  const { phase, status } = card;
  const isIdle = card.card.kind === 'idle';
  switch (phase) {
    case 'conflict':
      return <TakeOverStep card={card} />;
    case 'switching':
      return <SwitchingStep />;
    case 'tcc':
      return <PermissionsStep card={card} />;
    case 'pairing':
      return card.card.kind === 'pairing' ? (
        <CodeStep {...card.card} onCancel={card.cancel} />
      ) : null;
    case 'disconnected':
    case 'relink':
      return isIdle ? <ConnectStep card={card} /> : null;
    default:
      return isIdle && status ? <LinkedComputer card={card} status={status} /> : null;
  }
}

/** The card that links this computer. Renders nothing outside the desktop app. */
export function UnifiedBridgeCard() {
  const card = useBridgeCard();
  const { frame, isMarked } = useDeepLinkHighlight();
  const focusHandlers = useKeepFocus(frame);
  if (!card.bridge) return null;
  return (
    <section
      ref={frame}
      {...focusHandlers}
      tabIndex={-1}
      id="settings-unified-bridge-r19f"
      className={isMarked ? 'settings-card ub19f is-deeplinked' : 'settings-card ub19f'}
      data-ub19f-phase={card.phase}
      data-ub19f-deeplinked={isMarked ? '1' : undefined}
    >
      <Head card={card} />
      <Body card={card} />
      <BridgeError card={card} />
    </section>
  );
}
