/*
 * Runs the actions of a secret card and turns their results into an outcome, an error or the
 * stored state. A custom secret is saved through the card's own endpoint. Any other secret is
 * first saved as a credential and then reported to the card with the action 'provided'. If only
 * the second step fails, the user must not read that nothing was saved, so act tracks how far it
 * got.
 */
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
  type RequestOutcome,
  readSecretResult,
  type SecretAction,
} from './secretRules';

export interface SecretCardContext {
  engine: EngineState;
  botId: string;
  threadId: string;
  messageId: string;
}

/**
 * The check for an empty value is needed because replaceAll with '' would put the mask around each
 * character: 'ab' would become '•••a•••b•••'.
 */
const maskValue = (text: string, value: string) => (value ? text.replaceAll(value, '•••') : text);

const notNotifiedText = () => translate('Значение сохранено, но бот об этом ещё не знает.');

/**
 * The actions of a card that asks for a secret. Only one runs at a time. The hook passes the
 * secret on without storing it.
 */
export function useSecretCard(secret: SecretRequest, place: SecretCardContext) {
  const { engine, botId, threadId, messageId } = place;
  const { running, run, error, setError } = useAction();
  const [outcome, setOutcome] = useState<RequestOutcome | null>(null);
  /** The engine has stored the secret, but the bot has not been notified yet. */
  const [isStored, setIsStored] = useState(false);

  const send = async (action: SecretAction, value: string, itemId?: string) => {
    const { address = '' } = secret;
    const extra = itemId ? { itemId } : {};
    const body = secretCardBody(action, isMailboxPassword(secret), address, value, extra);
    const result = await secretCardAct(engine.api, botId, messageId, threadId, action, body);
    const read = readSecretResult(result, action);
    // The outcome is set here, but the error is only returned, because act decides which text to
    // show for it.
    if (read.outcome) setOutcome(read.outcome);
    return read.error;
  };

  // The itemId, if there is one, is the key of the run, so that items sharing one action can be
  // told apart while it runs.
  const act = (action: SecretAction, { value = '', itemId = '' } = {}) =>
    run(itemId || action, async () => {
      // With 'provided' the value counts as already stored, so a failure is reported as a bot that
      // was not told.
      let isBotUnaware = action === 'provided';
      try {
        let sentAction = action;
        // The flags change only after saveCredential has succeeded. If it throws, the ordinary
        // error is shown with the value masked; if the later send fails, the text says that the
        // value is saved.
        if (action === 'save' && !isCustomSecret(secret)) {
          await saveCredential(engine.api, secret.target, value);
          setIsStored(true);
          isBotUnaware = true;
          sentAction = 'provided';
        }
        const failure = await send(sentAction, value, itemId);
        if (failure) setError(isBotUnaware ? notNotifiedText() : failure);
        // The reload also starts after a failure that send returned, but not after one that was
        // thrown.
        const reload = engine.loadThread(botId, threadId);
        // Only the reloaded thread shows that the request has been resumed.
        if (action === 'resume') await reload;
      } catch (failure) {
        setError(isBotUnaware ? notNotifiedText() : maskValue(engineErrorText(failure), value));
      }
    });

  return { act, running, outcome, error, isStored };
}
