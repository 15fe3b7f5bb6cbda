/*
 * Gives a component one `Readiness` object to keep from its first render, although the code that
 * fills it is loaded later. The object reads from a store that starts with `initialValues`. Its
 * actions go through `own.models`, which is null until the tracker has been loaded and started.
 * The tracker works on the same store, so subscribers need not know when it arrives.
 */
import { useEffect, useState } from 'react';
import { startAfterFirstScreen } from '../../engine/loading/firstScreen';
import { loadWithRetry } from '../../engine/loading/loadWithRetry';
import { createStore } from '../../engine/store';
import { useI18n } from '../../i18n/I18nProvider';
import type { EngineState } from '../../shell/engineState/types';
import type { ReadinessTracker } from './trackReadiness';
import type { Readiness, ReadinessValues } from './types';

/** These values allow sending messages until the models have been checked. */
const initialValues: ReadinessValues = {
  check: 'checking',
  isSponsored: false,
  sponsorName: null,
  sponsorProvider: null,
  hasNoModel: false,
  needsProvider: false,
  usesOnlyPractice: false,
  headerLabel: '',
  composerLabel: '',
  missing: null,
  switchTarget: null,
  isSwitching: false,
  ownAccess: null,
  isOnStarter: false,
  isStarterBlocked: false,
  starter: null,
  quota: null,
};

export function useReadiness(engine: EngineState): Readiness {
  const { t } = useI18n();
  // React keeps the result of the first render, so the store and the object stay the same, and new
  // renders do not restart the effect that loads the tracker.
  const [{ state, own, readiness }] = useState(() => {
    const state = createStore(initialValues);
    const own: { models: ReadinessTracker | null } = { models: null };
    const readiness: Readiness = {
      get: state.get,
      subscribe: state.subscribe,
      // Without a tracker, the optional call does nothing and the promise resolves to undefined.
      switchModel: async () => own.models?.switchModel(),
      dismissQuota: () => own.models?.dismissQuota(),
      signedInToStarter: (status) => own.models?.signedInToStarter(status),
      requestOwnModel: (isWanted) => own.models?.requestOwnModel(isWanted),
    };
    return { state, own, readiness };
  });

  // The models are checked after the first screen, because the conversation is usable before.
  useEffect(
    () =>
      startAfterFirstScreen(async () => {
        const { trackReadiness } = await loadWithRetry(() => import('./trackReadiness'));
        const models = trackReadiness(engine, state);
        own.models = models;
        // Once `own.models` is null again, the actions do nothing instead of reaching a stopped
        // tracker.
        return () => {
          models.stop();
          own.models = null;
        };
      }),
    [engine, state, own],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: the labels depend on the language
  useEffect(() => own.models?.refresh(), [own, t]);
  return readiness;
}
