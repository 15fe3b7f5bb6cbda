import {
  Component,
  type ComponentType,
  type ReactNode,
  Suspense,
  useCallback,
  useEffect,
  useState,
} from 'react';
import { whenFirstScreenStands } from '../../engine/loading/firstScreen';
import type { PageEventName } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { loadAllTexts } from '../../i18n/loadTexts';
import { lazyNamed } from '../kit/lazyNamed';
import { Skeleton } from '../kit/Skeleton';
import { loaderOf, type ScreenName, type ScreenProps } from './table';
import { useEarlyEvent } from './useEarlyEvent';
import './Screen.css';

const ScreenFailure = lazyNamed(() => import('./ScreenFailure'), 'ScreenFailure');

const loaded = new Map<ScreenName, ComponentType<never>>();

/** Loads a screen ahead of its first render. */
export async function loadScreen<Name extends ScreenName>(
  name: Name,
): Promise<ComponentType<ScreenProps<Name>>> {
  const screen = ((await loaderOf(name)()) as Record<string, unknown>)[name] as ComponentType<
    ScreenProps<Name>
  >;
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

interface AnyPlace extends Place {
  name: ScreenName;
  props?: object;
}

type OwnProps<Props> = object extends Props ? { props?: Props } : { props: Props };

type ScreenPlace<Name extends ScreenName> = OwnProps<ScreenProps<Name>> & Place & { name: Name };

interface Place {
  /**
   * How it stands in the page: in the page itself, as a window over it, or unseen in the
   * background, where neither waiting nor a failure is shown.
   */
  as?: 'part' | 'window' | 'background';
  onClose?: () => void;
  /** The events that open it; the list never changes. */
  opensOn?: readonly PageEventName[];
}

const noEvents: readonly PageEventName[] = [];

/** Draws a screen, which it loads first. */
export function Screen<Name extends ScreenName>(place: ScreenPlace<Name>) {
  return <AnyScreen key={place.name} {...(place as AnyPlace)} />;
}

function AnyScreen({ name, props, as = 'part', onClose, opensOn = noEvents }: AnyPlace) {
  const { t } = useI18n();
  const [attempt, setAttempt] = useState(0);
  const [hasFailed, setHasFailed] = useState(false);
  const [isAskedFor, setIsAskedFor] = useState(false);
  // Looked up once: what changed between two drawings without a word would lose an early event.
  const [View, setView] = useState(() => loaded.get(name) as ComponentType<object> | undefined);
  useEarlyEvent(
    opensOn,
    View !== undefined,
    useCallback(() => setIsAskedFor(true), []),
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt loads anew
  useEffect(() => {
    if (View) return;
    let isCurrent = true;
    setHasFailed(false);
    // The first texts are those of the page's own parts.
    const load = () =>
      Promise.all([loadScreen(name), as !== 'part' && loadAllTexts().catch(() => {})]);
    (as === 'background' && !isAskedFor ? whenFirstScreenStands().then(load) : load()).then(
      ([screen]) => isCurrent && setView(() => screen as ComponentType<object>),
      () => isCurrent && setHasFailed(true),
    );
    return () => {
      isCurrent = false;
    };
  }, [attempt, isAskedFor]);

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
