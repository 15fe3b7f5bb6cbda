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
import { bridgeChipLabel, bridgeChipState } from './bridgeStatus';
import { bridgeHostName } from './cloudAddress';
import { takePendingBridgeCode } from './deepLinks';
import { LinkedComputer } from './LinkedComputer';
import {
  CodeStep,
  ConnectStep,
  LinkProblem,
  PermissionsStep,
  SwitchingStep,
  TakeOverStep,
} from './LinkSteps';
import { type BridgeCard, useBridgeCard } from './useBridgeCard';
import '../../settings/frame/settings.css';
import './BridgeHeaderChip.css';
import './UnifiedBridgeCard.css';

const MARKED_FOR = 2400;
/** The settings lay themselves out first. */
const SHOWN_AFTER = 80;

/** Brings the card into view when a link has led to it, and marks it for a moment. */
function useDeepLinked() {
  const frame = useRef<HTMLElement>(null);
  const [links, setLinks] = useState(0);
  useEffect(() => {
    const show = () => {
      takePendingBridgeCode();
      frame.current?.scrollIntoView?.({ block: 'start', behavior: 'smooth' });
      setLinks((count) => count + 1);
    };
    const timer = takePendingBridgeCode() ? setTimeout(show, SHOWN_AFTER) : undefined;
    const stop = onPageEvent('tolva:r19f-focus-bridge', show);
    return () => {
      clearTimeout(timer);
      stop();
    };
  }, []);
  useEffect(() => {
    if (links === 0) return;
    const timer = setTimeout(() => setLinks(0), MARKED_FOR);
    return () => clearTimeout(timer);
  }, [links]);
  return { frame, isMarked: links > 0 };
}

/** Each step takes the pressed control away with it; the keyboard then goes on at the card. */
function useFocusThroughSteps(frame: RefObject<HTMLElement | null>) {
  const hasFocus = useRef(false);
  useLayoutEffect(() => {
    const { activeElement, body } = document;
    // Who has gone on to another place stays there.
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

/** Links the computer that the desktop app runs on; nothing in an ordinary browser. */
export function UnifiedBridgeCard() {
  const card = useBridgeCard();
  const { frame, isMarked } = useDeepLinked();
  const focusing = useFocusThroughSteps(frame);
  if (!card.bridge) return null;
  return (
    <section
      ref={frame}
      {...focusing}
      tabIndex={-1}
      id="settings-unified-bridge-r19f"
      className={isMarked ? 'settings-card ub19f is-deeplinked' : 'settings-card ub19f'}
      data-ub19f-phase={card.phase}
      data-ub19f-deeplinked={isMarked ? '1' : undefined}
    >
      <Head card={card} />
      <Body card={card} />
      <LinkProblem card={card} />
    </section>
  );
}
