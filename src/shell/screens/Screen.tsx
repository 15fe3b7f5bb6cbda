import {
  Component,
  type ComponentType,
  type ReactNode,
  Suspense,
  useCallback,
  useEffect,
  useRef,
  useState,
} from 'react';
import { waitForFirstScreen } from '../../engine/loading/firstScreen';
import { emitPageEvent, onPageEvent, type PageEventName } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { loadAllTexts } from '../../i18n/loadTexts';
import { lazyNamed } from '../kit/lazyNamed';
import { Skeleton } from '../kit/Skeleton';
import { getScreenLoader, type ScreenName, type ScreenProps } from './screenRegistry';
import './Screen.css';

const ScreenFailure = lazyNamed(() => import('./ScreenFailure'), 'ScreenFailure');

const loaded = new Map<ScreenName, ComponentType<never>>();

/** The texts that load at the start are only those of the first bundle. */
const isInFirstBundle = (name: ScreenName): boolean =>
  ['BotSidebar', 'ChatScreen', 'SplitStage'].includes(name);

/** Loads a screen before its first render. */
export async function loadScreen<Name extends ScreenName>(
  name: Name,
): Promise<ComponentType<ScreenProps<Name>>> {
  const screen = ((await getScreenLoader(name)()) as Record<string, unknown>)[
    name
  ] as ComponentType<ScreenProps<Name>>;
  loaded.set(name, screen as ComponentType<never>);
  return screen;
}

class FailureBoundary extends Component<{ fallback: ReactNode; children: ReactNode }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override render() {
    return this.state.hasFailed ? this.props.fallback : this.props.children;
  }
}

interface AnyScreenProps extends ScreenOptions {
  name: ScreenName;
  props?: object;
}

type ComponentPropsField<Props> = object extends Props ? { props?: Props } : { props: Props };

type ScreenComponentProps<Name extends ScreenName> = ComponentPropsField<ScreenProps<Name>> &
  ScreenOptions & { name: Name };

interface ScreenOptions {
  /**
   * How the screen appears: in the page itself, as a dialog over it, or in the background, where
   * neither loading nor a failure is visible.
   */
  as?: 'part' | 'window' | 'background';
  onClose?: () => void;
  /** The events that open the screen. The list must stay the same object. */
  opensOn?: readonly PageEventName[];
}

const noEvents: readonly PageEventName[] = [];

/** Renders a screen, and loads it first if necessary. */
export function Screen<Name extends ScreenName>(screenProps: ScreenComponentProps<Name>) {
  return <AnyScreen key={screenProps.name} {...(screenProps as AnyScreenProps)} />;
}

function AnyScreen({ name, props, as = 'part', onClose, opensOn = noEvents }: AnyScreenProps) {
  const { t } = useI18n();
  const [attempt, setAttempt] = useState(0);
  const [hasFailed, setHasFailed] = useState(false);
  const [isRequested, setIsRequested] = useState(false);
  // Looks for a loaded screen only during the first render. Later, the state has to change when
  // the screen has loaded, because `useEarlyEvent()` would otherwise not repeat an early event.
  const [View, setView] = useState(() => loaded.get(name) as ComponentType<object> | undefined);
  useEarlyEvent(
    opensOn,
    View !== undefined,
    useCallback(() => setIsRequested(true), []),
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: `attempt` loads again
  useEffect(() => {
    if (View) return;
    let isCurrent = true;
    setHasFailed(false);
    const load = () =>
      Promise.all([loadScreen(name), !isInFirstBundle(name) && loadAllTexts().catch(() => {})]);
    (as === 'background' && !isRequested ? waitForFirstScreen().then(load) : load()).then(
      ([screen]) => isCurrent && setView(() => screen as ComponentType<object>),
      () => isCurrent && setHasFailed(true),
    );
    return () => {
      isCurrent = false;
    };
  }, [attempt, isRequested]);

  const failure =
    as === 'background' ? null : (
      <Suspense fallback={null}>
        <ScreenFailure
          onRetry={() => setAttempt(attempt + 1)}
          onClose={as === 'window' ? onClose : undefined}
        />
      </Suspense>
    );
  if (View) {
    return (
      <FailureBoundary key={`${name} ${attempt}`} fallback={failure}>
        <View {...props} />
      </FailureBoundary>
    );
  }
  if (hasFailed) return failure;
  if (as !== 'part') return null;
  return (
    <div className="screen-loading" data-seq69-lazy-loading="">
      <Skeleton label={t('Загружаем…')} />
    </div>
  );
}

/**
 * An event may open a screen before the screen has loaded, for example after a tap right at the
 * start. The last such event is kept and sent again as soon as the screen listens.
 */
function useEarlyEvent(
  names: readonly PageEventName[],
  isListening: boolean,
  onEarly: () => void,
): void {
  const early = useRef(() => {});
  useEffect(() => {
    if (isListening) {
      const repeat = early.current;
      early.current = () => {};
      return repeat();
    }
    const stops = names.map((name) =>
      onPageEvent(name, (detail) => {
        early.current = () => emitPageEvent(name, detail as never);
        onEarly();
      }),
    );
    return () => {
      for (const stop of stops) stop();
    };
  }, [names, isListening, onEarly]);
}
