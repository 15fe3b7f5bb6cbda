import type { MessageRecord } from '../../wire';

/** Whether the engine has said this in place of a model. */
export const isNotice = ({ mutation, turnTerminal, turnSucceeded }: MessageRecord): boolean =>
  mutation !== undefined || (turnTerminal === true && turnSucceeded === false);

export const isOfModel = (message: MessageRecord): boolean => {
  const { saidByModel, turnId, isPractice } = message;
  return saidByModel ?? (turnId !== undefined && !isPractice && !isNotice(message));
};

/** The mark by which a copy is known as a model's words: no turn of its new home has brought them. */
export const markWords = (message: MessageRecord): Pick<MessageRecord, 'saidByModel'> =>
  message.role === 'bot' && isOfModel(message) ? { saidByModel: true } : {};
