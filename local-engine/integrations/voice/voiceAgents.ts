/*
 * Opens the session for a voice call with the provider named in the `live` configuration. That
 * name picks an entry of `voiceAgents`, which tells where the key lies and which function opens
 * the session. Provider, key and spending caps are checked in this order before a session is
 * opened. The opener then gets the key and speaker settings whose prompt reduces the voice agent
 * to a mouthpiece of the bot.
 */
import { AGENT_TAG } from '../../../src/engine/agentTag';
import { ApiError } from '../../base/http/apiError';
import { getText } from '../../base/http/input';
import type { Workspace } from '../../context';
import { requireBot } from '../../workspaces/bots/bots';
import { readConfigGroup } from '../../workspaces/settings/storedConfig';
import { requireSpeechWithinCaps } from '../models/spendCaps';
import { readApiKey } from '../settings/config';
import { type AgentSession, delegateTool } from './agentSession';
import { openElevenLabsSession } from './elevenLabsAgent';
import { openGeminiSession } from './geminiAgent';
import type { CallTarget } from './liveCalls';
import type { SpeakerSettings } from './liveService';
import { createSpeakerSettings } from './speakerSettings';

interface VoiceAgent {
  /** Name of the API key in the configuration. */
  key: string;
  open: (w: Workspace, key: string, speaker: SpeakerSettings) => Promise<AgentSession>;
}

/**
 * The provider comes from the configuration as plain text, so `undefined` in the type forces
 * callers to handle a name without an entry. Both key names belong to the `tts` group, not to
 * `live`.
 */
const voiceAgents: Record<string, VoiceAgent | undefined> = {
  gemini: { key: 'tts.geminiKey', open: openGeminiSession },
  elevenlabs: { key: 'tts.key', open: openElevenLabsSession },
};

/** Instructions that make the voice agent pass all work to the bot. */
const writeDelegationPrompt = (
  canMakeSmallTalk: boolean,
) => `You are only the bot's voice; the bot itself has the tools, the files and the web, and does all work.
${canMakeSmallTalk ? 'Small talk you answer yourself. For everything else' : 'Never answer anything yourself: whatever the user says,'} call the tool "${delegateTool.name}" at once. It needs no details, since the bot has heard the user.
What the tool gives back, and every message that begins with ${AGENT_TAG}, comes from the bot: read it out word for word without that mark, and add nothing. Only what is in round brackets there you say in your own words.
When you hear that the result will follow, say so briefly and wait for it. Never make one up.`;

/** Creates a session for one call with the configured voice agent. */
export async function openAgentSession(w: Workspace, { botId, threadId }: CallTarget) {
  const live = readConfigGroup(w, 'live');
  const type = getText(live, 'provider');
  const agent = voiceAgents[type];
  // The bot's own setting can only rule a call out here: `fish` refuses it even when the
  // configured provider has an entry. Other values of the override do not change which agent is
  // opened.
  const isFish = requireBot(w, botId).settings.liveOverride?.provider === 'fish';
  if (!agent || isFish) {
    const code = isFish ? 'fish_web_unavailable' : 'live_service_unsupported';
    throw new ApiError(501, code, 'This service cannot take calls here. Choose another one.');
  }
  const key = readApiKey(w, agent.key);
  if (!key) {
    throw new ApiError(409, 'live_not_configured', 'Set up a voice service for calls first.');
  }
  // The result is not used, so this check can stop the call only by throwing. It has to stay ahead
  // of `open`, or a session would already exist when the cap is noticed.
  requireSpeechWithinCaps(w, botId);
  // Gemini makes small talk only if `freeTalk` is exactly `true`; a missing value or the text
  // `'true'` counts as no. ElevenLabs may do so whatever that setting says.
  const canMakeSmallTalk = type !== 'gemini' || live.freeTalk === true;
  const speaker = createSpeakerSettings(
    w,
    botId,
    threadId,
    writeDelegationPrompt(canMakeSmallTalk),
  );
  return { type, session: await agent.open(w, key, speaker) };
}
