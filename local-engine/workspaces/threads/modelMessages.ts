import type { MessageRecord } from '../../wire';

/** Whether the engine has written the message in place of a model. */
export const isEngineNotice = ({ mutation, turnTerminal, turnSucceeded }: MessageRecord): boolean =>
  mutation !== undefined || (turnTerminal === true && turnSucceeded === false);

export const isModelMessage = (message: MessageRecord): boolean => {
  const { saidByModel, turnId, isPractice } = message;
  return saidByModel ?? (turnId !== undefined && !isPractice && !isEngineNotice(message));
};

/**
 * Returns the field that marks a copied message as written by a model. Originals have a `turnId`,
 * from which this can be seen, but copies have none.
 */
export const markModelMessage = (message: MessageRecord): Pick<MessageRecord, 'saidByModel'> =>
  message.role === 'bot' && isModelMessage(message) ? { saidByModel: true } : {};
