/*
 * Holds the state of one sign-in and leads it from start through polling and the submitted answer
 * to the refresh of models and account. There are two paths: a pasted-code flow is completed by
 * the response to the sent code, while other flows are completed by a status read from the engine.
 * Polling runs only while the flow is active, no action is running and no result is in doubt.
 * Closing the dialog cancels a flow that is still active.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import {
  cancelProviderAuth,
  completeProviderAuth,
  getProviderAuth,
  startProviderAuth,
} from '../../../engine/endpoints/providerSignIn';
import { refreshProviderModels } from '../../../engine/endpoints/providers';
import { EngineError } from '../../../engine/errors';
import { engineErrorText } from '../../../engine/errorTexts';
import type { ProviderAuthFlow } from '../../../engine/records/providerTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { isInstanceReady } from '../../instances';
import type { ConnectionMethodProps } from '../dialogs/connectionMethod';
import { pollUntilDone } from './pollUntilDone';
import {
  completionErrorText,
  isAuthFlowActive,
  isCallbackFlow,
  isPasteCodeFlow,
  isUnconfirmedCompletionError,
  looksLikeEmailCode,
  mergePolledFlow,
  signInStartErrorText,
} from './signInRules';

/**
 * The timeout for sending a code. The engine may need this long to exchange it with the provider.
 */
const PROVIDER_SIGNIN_TIMEOUT_MS = 90_000;
/**
 * All three are in milliseconds. The first failure in a row is retried after 5 seconds, later ones
 * after 10, and a successful look returns to 2.2 seconds.
 */
const POLL_INTERVAL_MS = 2200;
const FIRST_RETRY_DELAY_MS = 5000;
const RETRY_DELAY_MS = 10_000;

/** Signs in on the provider's own page and polls the engine until the sign-in is complete. */
export function useProviderSignIn({
  instance,
  action,
  apply,
}: Omit<ConnectionMethodProps, 'onClose'>) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { api } = engine;
  const { instanceId } = instance;
  const { run, setError } = action;
  const [flow, setFlow] = useState<ProviderAuthFlow | null>(null);
  const [answer, setAnswer] = useState('');
  /** True if a code was sent but the response was lost, so that the result is unknown. */
  const [isUnconfirmed, setUnconfirmed] = useState(false);
  // Chooses the path in polling, error handling and submitting alike.
  const isPasted = flow !== null && isPasteCodeFlow(flow, instance);

  // A ref and not state, because start must read the current value after its await, when the
  // dialog may already be gone.
  const isClosed = useRef(false);
  // As an effect event it sees the latest flow, although the effect that calls it runs only on
  // mounting. An ordinary closure would still hold the initial null and cancel nothing.
  const cancelOnClose = useEffectEvent(() => {
    isClosed.current = true;
    if (isAuthFlowActive(flow)) cancelProviderAuth(api, instanceId, flow.flowId).catch(() => {});
  });
  useEffect(() => {
    // React's Strict Mode runs the cleanup once and mounts again in development. Without this
    // reset the ref would stay true and start would cancel every new sign-in.
    isClosed.current = false;
    return () => cancelOnClose();
  }, []);

  const connect = async () => {
    await refreshProviderModels(api, instanceId);
    await apply();
  };
  const applyPolledFlow = useEffectEvent((polled: ProviderAuthFlow): boolean => {
    if (isPasted) {
      // A polled success does not get through the merge, so this branch never calls connect. It
      // goes on until the merged flow has ended.
      const next = flow && mergePolledFlow(flow, polled);
      setFlow(next);
      return isAuthFlowActive(next);
    }
    setError(null);
    setFlow(polled);
    if (polled.phase === 'succeeded') void run('connect', connect);
    return isAuthFlowActive(polled);
  });
  const handlePollError = useEffectEvent((error: unknown): boolean => {
    // Failed looks stay silent here, since the sent code and not the polling decides the result.
    if (isPasted) return true;
    // With 401 or 404 asking again is pointless, so the flow is marked as failed and polling ends.
    // Other errors are treated as passing.
    if (error instanceof EngineError && (error.status === 401 || error.status === 404)) {
      setError(engineErrorText(error));
      setFlow(flow && { ...flow, phase: 'failed' });
      return false;
    }
    setError(t('Не удалось проверить статус входа. Повторим автоматически; окно можно закрыть.'));
    return true;
  });

  // While an action runs, the effect below is cleaned up and a late answer is dropped, so polling
  // cannot overwrite what submit stores. Afterwards it begins anew with the first delay.
  const isPolling = action.running === null && !isUnconfirmed && isAuthFlowActive(flow);
  // The effect depends on this id and not on the flow, which can be a new object after each look
  // and would restart the timer every time.
  const polledFlowId = isPolling ? flow.flowId : null;
  useEffect(() => {
    if (polledFlowId === null) return;
    let failures = 0;
    return pollUntilDone({
      initialDelayMs: POLL_INTERVAL_MS,
      load: () => getProviderAuth(api, instanceId, polledFlowId),
      onResult(seen) {
        failures = 0;
        return applyPolledFlow(seen) ? POLL_INTERVAL_MS : null;
      },
      onFailure(error) {
        failures += 1;
        if (!handlePollError(error)) return null;
        return failures === 1 ? FIRST_RETRY_DELAY_MS : RETRY_DELAY_MS;
      },
    });
  }, [polledFlowId, api, instanceId]);

  const start = () =>
    run('signIn', async () => {
      setAnswer('');
      setUnconfirmed(false);
      let started: ProviderAuthFlow;
      try {
        started = await startProviderAuth(api, instanceId);
      } catch (error) {
        return setError(signInStartErrorText(error));
      }
      if (isClosed.current) {
        // The user has closed the dialog before the engine responded, so the new sign-in is
        // cancelled.
        if (started.flowId) await cancelProviderAuth(api, instanceId, started.flowId);
        return;
      }
      // Storing an active flow is what starts the polling, once this action has ended.
      setFlow(started);
      if (started.phase === 'succeeded') await connect();
    });

  /**
   * Reloads the account after a successful sign-in. Errors of these steps are ignored, because
   * the sign-in itself is complete.
   */
  const finish = async () => {
    setAnswer('');
    // The updater works on the latest flow, not the one from when the code was sent. Clearing
    // flowId makes the flow inactive, so closing the dialog no longer cancels it.
    setFlow(
      (known) =>
        known && {
          ...known,
          phase: 'succeeded',
          flowId: null,
          authorizationUrl: null,
          expiresAt: null,
        },
    );
    await refreshProviderModels(api, instanceId).catch(() => {});
    await apply().catch(() => {});
  };

  const sendCode = async (send: () => Promise<unknown>) => {
    try {
      await send();
    } catch (error) {
      // The provider has clearly refused the code, so it is cleared and the reason shown. In the
      // unclear case below the answer stays in the field for another try.
      if (!isUnconfirmedCompletionError(error)) {
        setAnswer('');
        return setError(completionErrorText(error));
      }
      // The response was lost, but the code may have worked. If the reloaded account is ready,
      // this counts as success and runs on to finish. A failed reload or a missing account leaves
      // the result open, which also pauses polling.
      const fresh = await engine.refreshInstances();
      const known = fresh?.find((one) => one.instanceId === instanceId);
      if (!known || !isInstanceReady(known)) {
        setUnconfirmed(true);
        return setError(
          t(
            'Результат входа пока не подтверждён. Проверьте соединение или статус провайдера и повторите.',
          ),
        );
      }
    }
    await finish();
  };

  const sendAnswer = async (flowId: string, send: () => Promise<unknown>) => {
    try {
      await send();
    } finally {
      // Cleared on failure too. The error still passes on to run.
      setAnswer('');
    }
    // Polling is paused during this action, so the status is read once directly. If the flow is
    // still active, polling resumes later.
    const seen = await getProviderAuth(api, instanceId, flowId);
    setFlow(seen);
    if (seen.phase === 'succeeded') return connect();
    await engine.refreshInstances();
    engine.setNotice(t('Данные входа отправлены. Проверяем подключение.'));
  };

  // Short answers are held back only in pasted-code flows. Elsewhere a code such as "1234567" may
  // be right.
  const isEmailCode = isPasted && looksLikeEmailCode(answer);
  const submit = () => {
    const value = answer.trim();
    // Repeats the conditions of the button, because submit can also be called without it.
    if (!flow?.flowId || !value || isEmailCode) return;
    const { flowId } = flow;
    const send = () =>
      completeProviderAuth(
        api,
        instanceId,
        flowId,
        value,
        isCallbackFlow(flow, instance),
        isPasted ? PROVIDER_SIGNIN_TIMEOUT_MS : undefined,
      );
    return run('answer', () => {
      setUnconfirmed(false);
      return isPasted ? sendCode(send) : sendAnswer(flowId, send);
    });
  };

  return { flow, answer, setAnswer, isEmailCode, start, submit };
}
