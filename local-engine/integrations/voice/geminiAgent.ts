import { getText } from '../../base/http/input';
import type { Workspace } from '../../context';
import { readConfigGroup } from '../../workspaces/settings/storedConfig';
import { callGemini } from '../models/gemini';
import { type AgentSession, delegateTool, requireResponseField } from './agentSession';
import type { SpeakerSettings } from './liveService';

const API_ORIGIN = 'https://generativelanguage.googleapis.com';
const SOCKET_PATH =
  '/ws/google.ai.generativelanguage.v1alpha.GenerativeService.BidiGenerateContentConstrained';
const MODEL = 'gemini-3.8-live';
const MINUTE = 60_000;

const expiresIn = (ms: number): string => new Date(Date.now() + ms).toISOString();

/**
 * Creates a token for one conversation. It contains the settings of the agent, so that the page
 * cannot change them.
 */
export async function openGeminiSession(
  w: Workspace,
  key: string,
  speaker: SpeakerSettings,
): Promise<AgentSession> {
  const live = readConfigGroup(w, 'live');
  const model = `models/${getText(live, 'geminiModel') || MODEL}`;
  const voiceName = getText(live, 'geminiVoice') || 'Puck';
  const setup = {
    model,
    generationConfig: {
      responseModalities: ['AUDIO'],
      speechConfig: { voiceConfig: { prebuiltVoiceConfig: { voiceName } } },
    },
    systemInstruction: { parts: [{ text: speaker.instructions }] },
    tools: [{ functionDeclarations: [{ ...delegateTool, behavior: 'NON_BLOCKING' }] }],
    inputAudioTranscription: {},
    outputAudioTranscription: {},
    // Without compression the service ends every conversation after 15 minutes.
    contextWindowCompression: { slidingWindow: {} },
    ...(speaker.pauseMs && {
      realtimeInputConfig: { automaticActivityDetection: { silenceDurationMs: speaker.pauseMs } },
    }),
  };
  const { testProviderUrl } = w.settings;
  const response = await callGemini(
    { url: testProviderUrl ?? `${API_ORIGIN}/v1alpha`, key },
    '/auth_tokens',
    {
      uses: 1,
      expireTime: expiresIn(60 * MINUTE),
      newSessionExpireTime: expiresIn(2 * MINUTE),
      bidiGenerateContentSetup: setup,
      // The page may set only the other fields, above all the one that resumes a conversation.
      fieldMask: Object.keys(setup).join(),
    },
  );
  const ws_url = new URL(SOCKET_PATH, testProviderUrl ?? API_ORIGIN).href.replace(/^http/, 'ws');
  return { ws_url, token: requireResponseField(response, 'name'), model };
}
