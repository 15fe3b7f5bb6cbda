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
import type { WayProps } from '../dialogs/ways';
import { lookAgain } from './lookAgain';
import {
  completionErrorText,
  isAuthFlowActive,
  isCallbackFlow,
  isPasteCodeFlow,
  isUnconfirmedCompletionError,
  looksLikeEmailCode,
  signInStartErrorText,
  takeOverState,
} from './signInRules';

/** So long the engine may need to exchange a code with the provider. */
const PROVIDER_SIGNIN_TIMEOUT_MS = 90_000;
const LOOK_EVERY = 2200;
const WAIT_AFTER_FAILURE = 5000;
const WAIT_AFTER_MORE = 10_000;

/** A sign-in on the provider's own page, from its start to the engine's word that it worked. */
export function useProviderSignIn({ instance, action, apply }: Omit<WayProps, 'onClose'>) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { api } = engine;
  const { instanceId } = instance;
  const { run, setError } = action;
  const [flow, setFlow] = useState<ProviderAuthFlow | null>(null);
  const [answer, setAnswer] = useState('');
  /** A code was sent, and nobody knows whether it arrived. */
  const [isUnconfirmed, setUnconfirmed] = useState(false);
  const isPasted = flow !== null && isPasteCodeFlow(flow, instance);

  const isGone = useRef(false);
  const leave = useEffectEvent(() => {
    isGone.current = true;
    if (isAuthFlowActive(flow)) cancelProviderAuth(api, instanceId, flow.flowId).catch(() => {});
  });
  useEffect(() => {
    isGone.current = false;
    return () => leave();
  }, []);

  const connect = async () => {
    await refreshProviderModels(api, instanceId);
    await apply();
  };
  const takeUp = useEffectEvent((seen: ProviderAuthFlow): boolean => {
    if (isPasted) {
      const next = flow && takeOverState(flow, seen);
      setFlow(next);
      return isAuthFlowActive(next);
    }
    setError(null);
    setFlow(seen);
    if (seen.phase === 'succeeded') void run('connect', connect);
    return isAuthFlowActive(seen);
  });
  const takeFailure = useEffectEvent((error: unknown): boolean => {
    if (isPasted) return true;
    if (error instanceof EngineError && (error.status === 401 || error.status === 404)) {
      setError(engineErrorText(error));
      setFlow(flow && { ...flow, phase: 'failed' });
      return false;
    }
    setError(t('Не удалось проверить статус входа. Повторим автоматически; окно можно закрыть.'));
    return true;
  });

  const isWatched = action.running === null && !isUnconfirmed && isAuthFlowActive(flow);
  const watched = isWatched ? flow.flowId : null;
  useEffect(() => {
    if (watched === null) return;
    let failures = 0;
    return lookAgain({
      firstWait: LOOK_EVERY,
      ask: () => getProviderAuth(api, instanceId, watched),
      onSeen(seen) {
        failures = 0;
        return takeUp(seen) ? LOOK_EVERY : null;
      },
      onFailure(error) {
        failures += 1;
        if (!takeFailure(error)) return null;
        return failures === 1 ? WAIT_AFTER_FAILURE : WAIT_AFTER_MORE;
      },
    });
  }, [watched, api, instanceId]);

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
      if (isGone.current) {
        // The window closed before it knew of this sign-in.
        if (started.flowId) await cancelProviderAuth(api, instanceId, started.flowId);
        return;
      }
      setFlow(started);
      if (started.phase === 'succeeded') await connect();
    });

  /** The sign-in holds, whatever becomes of the steps after it. */
  const finish = async () => {
    setAnswer('');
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
      if (!isUnconfirmedCompletionError(error)) {
        setAnswer('');
        return setError(completionErrorText(error));
      }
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
      setAnswer('');
    }
    const seen = await getProviderAuth(api, instanceId, flowId);
    setFlow(seen);
    if (seen.phase === 'succeeded') return connect();
    await engine.refreshInstances();
    engine.setNotice(t('Данные входа отправлены. Проверяем подключение.'));
  };

  const isEmailCode = isPasted && looksLikeEmailCode(answer);
  const submit = () => {
    const value = answer.trim();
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
