/*
 * Loads the server limits, holds the edited form and saves the changes. State moves from 'loading'
 * to 'ready', 'unconfigured' or 'error', and through 'saving' to 'saved'. Changes and validity are
 * not stored but derived from the form and the last known limits at each render.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { getTolvaLimits, patchTolvaLimits } from '../../engine/endpoints/usage';
import { engineErrorText } from '../../engine/errorTexts';
import type { ServerLimits, ServerLimitValues } from '../../engine/records/providerTypes';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import {
  getChangedLimits,
  isLimitFormTouched,
  isLimitsUnsupported,
  parseLimitInteger,
  SERVER_LIMIT_FIELDS,
  type ServerLimitForm,
  serverLimitsToForm,
} from './serverLimits';

type Phase = 'loading' | 'ready' | 'unconfigured' | 'saving' | 'saved' | 'error';

interface LimitsState {
  phase: Phase;
  /** The last response of the engine. It is loaded again each time the page opens. */
  limits: ServerLimits | null;
  form: ServerLimitForm | null;
  error: string | null;
}

/**
 * Also serves as the base for failed loads and for missing support, where `limits` and `form` must
 * be null.
 */
const loading: LimitsState = { phase: 'loading', limits: null, form: null, error: null };

const createLoadedState = (phase: Phase, limits: ServerLimits): LimitsState => ({
  phase,
  limits,
  form: serverLimitsToForm(limits.config),
  error: null,
});

/** Adds the saved changes to the known limits, for engines that do not return the new ones. */
function applyChanges(
  { config, defaulted }: ServerLimits,
  changes: Partial<ServerLimitValues>,
): ServerLimits {
  // If `maxBots` changes to 600, the config takes 600 and `maxBots` leaves `defaulted`, while the
  // other limits keep their marks.
  return {
    config: { ...config, ...changes },
    defaulted: defaulted.filter((id) => !(id in changes)),
  };
}

export function useServerLimits() {
  const { api } = useWorkspace().engine;
  const [state, setState] = useState(loading);
  const lastLoad = useRef(0);

  const load = useCallback(async () => {
    lastLoad.current += 1;
    const loadId = lastLoad.current;
    // Only the latest load may set the state. If a second load starts before the first answers,
    // the ids no longer match and the first answer is dropped.
    const finish = (next: LimitsState) => loadId === lastLoad.current && setState(next);
    setState(loading);
    try {
      finish(createLoadedState('ready', await getTolvaLimits(api)));
    } catch (error) {
      const isUnsupported = isLimitsUnsupported(error);
      finish({
        ...loading,
        phase: isUnsupported ? 'unconfigured' : 'error',
        error: isUnsupported ? null : engineErrorText(error),
      });
    }
  }, [api]);
  useEffect(() => {
    void load();
    return () => {
      // Makes a running load outdated when the component unmounts or `api` changes.
      lastLoad.current += 1;
    };
  }, [load]);

  const { phase, limits, form } = state;
  const changes = limits && form ? getChangedLimits(form, limits.config) : {};
  // Without a form each check gives null, so nothing counts as valid before loading has finished.
  const isValid = SERVER_LIMIT_FIELDS.every(({ id }) => form && parseLimitInteger(form[id]));
  const canSave = phase !== 'saving' && isValid && Object.keys(changes).length > 0;

  return {
    ...state,
    load,
    canSave,
    isTouched: limits !== null && form !== null && isLimitFormTouched(form, limits.config),

    edit(change: Partial<ServerLimitForm>) {
      setState((old) => ({
        ...old,
        form: old.form && { ...old.form, ...change },
        phase: old.phase === 'saved' || old.phase === 'error' ? 'ready' : old.phase,
        error: null,
      }));
    },

    async save() {
      if (!canSave || !limits) return;
      setState((old) => ({ ...old, phase: 'saving', error: null }));
      try {
        const answer = await patchTolvaLimits(api, changes);
        // Uses the engine's answer if there is one, and otherwise merges the sent changes into the
        // limits known before the save.
        setState(createLoadedState('saved', answer ?? applyChanges(limits, changes)));
      } catch (error) {
        if (isLimitsUnsupported(error)) setState({ ...loading, phase: 'unconfigured' });
        else setState((old) => ({ ...old, phase: 'error', error: engineErrorText(error) }));
      }
    },
  };
}
