import { useEffect, useState } from 'react';
import { startAfterFirstScreen } from '../../engine/loading/firstScreen';
import { loadWithRetry } from '../../engine/loading/loadWithRetry';
import { createStore } from '../../engine/store';
import { useI18n } from '../../i18n/I18nProvider';
import type { EngineState } from '../../shell/engineState/types';
import type { ReadinessFollower } from './followReadiness';
import type { Readiness, ReadinessValues } from './types';

/** Until something else is known, messages go out. */
const unchecked: ReadinessValues = {
  check: 'checking',
  isSponsored: false,
  sponsorName: null,
  sponsorProvider: null,
  hasNoModel: false,
  needsProvider: false,
  onlyPractises: false,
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
  const [{ state, own, readiness }] = useState(() => {
    const state = createStore(unchecked);
    const own: { models: ReadinessFollower | null } = { models: null };
    const readiness: Readiness = {
      get: state.get,
      subscribe: state.subscribe,
      switchModel: async () => own.models?.switchModel(),
      dismissQuota: () => own.models?.dismissQuota(),
      signedInToStarter: (status) => own.models?.signedInToStarter(status),
      requestOwnModel: (isWanted) => own.models?.requestOwnModel(isWanted),
    };
    return { state, own, readiness };
  });

  // The conversation can be read, and written in, before its models are known.
  useEffect(
    () =>
      startAfterFirstScreen(async () => {
        const { followReadiness } = await loadWithRetry(() => import('./followReadiness'));
        const models = followReadiness(engine, state);
        own.models = models;
        return () => {
          models.stop();
          own.models = null;
        };
      }),
    [engine, state, own],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: the labels follow the language
  useEffect(() => own.models?.refresh(), [own, t]);
  return readiness;
}
