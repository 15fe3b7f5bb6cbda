import type { Message } from '../../../engine/records/types';

const SENT_HANDOFF_PATTERN = /^(?:sent to|sent directly to|отправлено|передано)(?![\p{L}\p{N}])/iu;

/** Returns whether a message is a handoff or the reply to one. */
export function handoffDirection(message: Message): 'replied' | 'sent' | null {
  const { digest, kind, threadRef, comm, roomRequest, handoff, tool } = message;
  if (digest || kind === 'digest' || !(threadRef || comm)) return null;
  if (roomRequest?.phase === 'result') return 'replied';
  const isSent = roomRequest || handoff || SENT_HANDOFF_PATTERN.test(tool?.name ?? '');
  return isSent ? 'sent' : null;
}
