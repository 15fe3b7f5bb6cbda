import { asFields, type Fields } from '../../base/http/input';
import type { Workspace } from '../../context';
import { readTokenCount } from '../../workspaces/settings/spendRules';
import { recordVoiceTokens } from '../models/modelUsage';
import type { LiveCallRecord } from './liveCalls';
import { type LiveService, TRANSCRIPTION_MODEL } from './liveService';

/**
 * Records the tokens that the voice service reports in an event of a call: for a response of the
 * voice, or for the transcription of what the user said.
 */
export function recordCallUsage(
  w: Workspace,
  { callId, botId, threadId }: LiveCallRecord,
  service: LiveService,
  { usage: transcription, response }: Fields,
): void {
  const usage = asFields(transcription ?? asFields(response).usage);
  const input = readTokenCount(usage.input_tokens);
  const output = readTokenCount(usage.output_tokens);
  if (input + output === 0) return;
  const cached = readTokenCount(asFields(usage.input_token_details).cached_tokens);
  const tokens = { input, cachedInput: Math.min(cached, input), output };
  const model = transcription ? TRANSCRIPTION_MODEL : service.model;
  const source = { id: callId, w, botId, threadId };
  const record = () =>
    recordVoiceTokens(source, { instanceId: service.id, model }, tokens, service.isBilled);
  void w.db.retryUntilStored(record).catch(console.error);
}
