import { textIn } from '../../base/http/input';
import type { Workspace } from '../../context';
import { readGroup } from '../../homes/settings/storedConfig';
import { askGemini } from '../models/gemini';
import { type AgentSession, delegateTool, needPass } from './agentSession';
import type { LivePart } from './liveService';

const SITE = 'https://generativelanguage.googleapis.com';
const LINE =
  '/ws/google.ai.generativelanguage.v1alpha.GenerativeService.BidiGenerateContentConstrained';
const MODEL = 'gemini-3.8-live';
const MINUTE = 60_000;

const within = (ms: number): string => new Date(Date.now() + ms).toISOString();

/** Buys a pass for one conversation. The agent is described in it, where no page can change that. */
export async function openGemini(w: Workspace, key: string, part: LivePart): Promise<AgentSession> {
  const live = readGroup(w, 'live');
  const model = `models/${textIn(live, 'geminiModel') || MODEL}`;
  const voiceName = textIn(live, 'geminiVoice') || 'Puck';
  const setup = {
    model,
    generationConfig: {
      responseModalities: ['AUDIO'],
      speechConfig: { voiceConfig: { prebuiltVoiceConfig: { voiceName } } },
    },
    systemInstruction: { parts: [{ text: part.instructions }] },
    tools: [{ functionDeclarations: [{ ...delegateTool, behavior: 'NON_BLOCKING' }] }],
    inputAudioTranscription: {},
    outputAudioTranscription: {},
    // Without it the service ends every conversation after a quarter of an hour.
    contextWindowCompression: { slidingWindow: {} },
    ...(part.pauseMs && {
      realtimeInputConfig: { automaticActivityDetection: { silenceDurationMs: part.pauseMs } },
    }),
  };
  const { makersUrl } = w.settings;
  const pass = await askGemini({ url: makersUrl ?? `${SITE}/v1alpha`, key }, '/auth_tokens', {
    uses: 1,
    expireTime: within(60 * MINUTE),
    newSessionExpireTime: within(2 * MINUTE),
    bidiGenerateContentSetup: setup,
    // All else the page may say, above all where a conversation goes on.
    fieldMask: Object.keys(setup).join(),
  });
  const ws_url = new URL(LINE, makersUrl ?? SITE).href.replace(/^http/, 'ws');
  return { ws_url, token: needPass(pass, 'name'), model };
}
