import { Component, type ComponentType, type ReactNode, useEffect, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../kit/AppModal';
import { Skeleton } from '../kit/Skeleton';
import { UnavailableState } from '../kit/UnavailableState';
import type { ScreenName, ScreenProps } from './slotProps';
import { slots } from './slots';
import './Screen.css';

const loaded = new Map<ScreenName, ComponentType<never>>();

/** Loads a screen ahead of its first render. Resolves to null for a screen that does not exist. */
export async function loadScreen<Name extends ScreenName>(
  name: Name,
): Promise<ComponentType<ScreenProps[Name]> | null> {
  const slot = slots[name];
  if (!slot) return null;
  const screen = (await slot())[name];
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

/** Says that a screen is missing: in its place, or as the window that it would have been. */
function ScreenFailure({ onRetry, onClose }: { onRetry: () => void; onClose?: () => void }) {
  const { t } = useI18n();
  const message = (
    <UnavailableState
      title={t('Экран не открылся')}
      description={t('Остальное работает, ничего не потеряно. Проверьте связь и повторите.')}
      onRetry={onRetry}
    />
  );
  if (!onClose) return <div className="screen-failure">{message}</div>;
  return (
    <AppModal title={t('Что-то пошло не так')} onClose={onClose}>
      {message}
    </AppModal>
  );
}

interface ScreenSlotProps<Name extends ScreenName> {
  name: Name;
  props: ScreenProps[Name];
  /**
   * How it stands in the page: in the page itself, as a window over it, or unseen in the
   * background, where neither waiting nor a failure is shown.
   */
  as?: 'part' | 'window' | 'background';
  onClose?: () => void;
}

/** Draws a neighbour's screen, or nothing while that screen does not exist. */
export function Screen<Name extends ScreenName>({
  name,
  props,
  as = 'part',
  onClose,
}: ScreenSlotProps<Name>) {
  const { t } = useI18n();
  const [attempt, setAttempt] = useState(0);
  const [state, setState] = useState<'loading' | 'ready' | 'failed'>('loading');
  const View = loaded.get(name) as ComponentType<ScreenProps[Name]> | undefined;

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt loads anew
  useEffect(() => {
    if (loaded.has(name)) return;
    let isCurrent = true;
    setState('loading');
    loadScreen(name).then(
      () => isCurrent && setState('ready'),
      () => isCurrent && setState('failed'),
    );
    return () => {
      isCurrent = false;
    };
  }, [name, attempt]);

  if (!slots[name]) return null;
  const failure =
    as === 'background' ? null : (
      <ScreenFailure
        onRetry={() => setAttempt(attempt + 1)}
        onClose={as === 'window' ? onClose : undefined}
      />
    );
  if (View) {
    return (
      <FailureBoundary key={`${name} ${attempt}`} fallback={failure}>
        <View {...props} />
      </FailureBoundary>
    );
  }
  if (state === 'failed') return failure;
  if (as !== 'part') return null;
  return (
    <div className="screen-loading">
      <Skeleton label={t('Загружаем…')} />
    </div>
  );
}
