import { useState } from 'react';
import { secretCardAct, secretCardBody } from '../../engine/endpoints/cards';
import { saveCredential } from '../../engine/endpoints/config';
import { engineErrorText } from '../../engine/errorTexts';
import type { SecretRequest } from '../../engine/records/types';
import { translate } from '../../i18n/translate';
import type { EngineState } from '../../shell/engineState/types';
import { useAction } from '../../shell/kit/useAction';
import {
  isCustomSecret,
  isMailboxPassword,
  type RequestState,
  readSecretResult,
  type SecretAction,
} from './secretRules';

export interface SecretPlace {
  engine: EngineState;
  botId: string;
  threadId: string;
  messageId: string;
}

const hide = (text: string, value: string) => (value ? text.replaceAll(value, '•••') : text);

const untoldText = () => translate('Значение сохранено, но бот об этом ещё не знает.');

/** The actions of a card that asks for a secret, one at a time. The value is only handed through. */
export function useSecretCard(secret: SecretRequest, place: SecretPlace) {
  const { engine, botId, threadId, messageId } = place;
  const { running, run, error, setError } = useAction();
  const [outcome, setOutcome] = useState<RequestState | null>(null);
  /** The engine has the value, but the bot was not told. */
  const [isStored, setIsStored] = useState(false);

  const send = async (action: SecretAction, value: string, itemId?: string) => {
    const { address = '' } = secret;
    const extra = itemId ? { itemId } : {};
    const body = secretCardBody(action, isMailboxPassword(secret), address, value, extra);
    const result = await secretCardAct(engine.api, botId, messageId, threadId, action, body);
    const read = readSecretResult(result, action);
    if (read.outcome) setOutcome(read.outcome);
    return read.error;
  };

  const act = (action: SecretAction, { value = '', itemId = '' } = {}) =>
    run(itemId || action, async () => {
      let isUntold = action === 'provided';
      try {
        let sent = action;
        if (action === 'save' && !isCustomSecret(secret)) {
          await saveCredential(engine.api, secret.target, value);
          setIsStored(true);
          isUntold = true;
          sent = 'provided';
        }
        const failure = await send(sent, value, itemId);
        if (failure) setError(isUntold ? untoldText() : failure);
        const reload = engine.loadThread(botId, threadId);
        // Nothing but the thread tells that this is over.
        if (action === 'resume') await reload;
      } catch (failure) {
        setError(isUntold ? untoldText() : hide(engineErrorText(failure), value));
      }
    });

  return { act, running, outcome, error, isStored };
}
