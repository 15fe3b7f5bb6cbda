/*
 * Opens a session with one of the voice agents that leave the work to the bot. openAgent picks the
 * agent from the live settings, refuses where the provider or its key does not fit, and has
 * describeSpeaker build the prompt with handOver's rules in place of the usual note on work. The
 * opener from the table then turns key and prompt into a session.
 */
import { AGENT_TAG } from '../../../src/engine/agentTag';
import { textIn } from '../../base/http/input';
import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { findBot } from '../../homes/bots/bots';
import { readGroup } from '../../homes/settings/storedConfig';
import { openKey } from '../settings/config';
import { type AgentSession, delegateTool } from './agentSession';
import type { CallTarget } from './liveCalls';
import type { LivePart } from './liveService';
import { describeSpeaker } from './liveWords';
import { openElevenLabs } from './relayElevenLabs';
import { openGemini } from './relayGemini';

interface Agent {
  /** Where the configuration keeps its key. */
  key: string;
  /**
   * Gets the key already read and not empty; openAgent refuses before it calls this without one.
   */
  open: (w: Workspace, key: string, part: LivePart) => Promise<AgentSession>;
}

/**
 * Both keys lie in the tts group, not in live, so reading aloud and calls share them. A new agent
 * needs an entry here, with an opener that returns an AgentSession.
 */
const agents: Record<string, Agent | undefined> = {
  gemini: { key: 'tts.geminiKey', open: openGemini },
  elevenlabs: { key: 'tts.key', open: openElevenLabs },
};

/** How the voice leaves all work to the bot itself. */
const handOver = (
  mayTalk: boolean,
) => `You are only the bot's voice; the bot itself has the tools, the files and the web, and does all work.
${mayTalk ? 'Small talk you answer yourself. For everything else' : 'Never answer anything yourself: whatever the user says,'} call the tool "${delegateTool.name}" at once. It needs no details, since the bot has heard the user.
What the tool gives back, and every message that begins with ${AGENT_TAG}, comes from the bot: read it out word for word without that mark, and add nothing. Only what stands there in round brackets you tell in your own words.
When you hear that the result will follow, say so shortly and wait for it. Never make one up.`;

/** Has a session made out for one call, with the voice agent that is set. */
export async function openAgent(w: Workspace, { botId, threadId }: CallTarget) {
  const live = readGroup(w, 'live');
  const type = textIn(live, 'provider');
  // Undefined for a provider that has no entry, which leads to the refusal below.
  const agent = agents[type];
  // Of the bot's own override only this one value counts here; the agent itself comes from the
  // workspace's live settings. It refuses the call even where those name an agent from the table.
  const isFish = findBot(w, botId).settings.liveOverride?.provider === 'fish';
  if (!agent || isFish) {
    const code = isFish ? 'fish_web_unavailable' : 'live_service_unsupported';
    throw new Refusal(501, code, 'This service cannot take calls here. Choose another one.');
  }
  // Checked before the prompt is built and before an opener runs.
  const key = openKey(w, agent.key);
  if (!key) {
    throw new Refusal(409, 'live_not_configured', 'Set up a voice service for calls first.');
  }
  // Free talk must be switched on for gemini, with exactly true; any other agent in the table may
  // always make small talk. The result only changes the wording of the prompt.
  const mayTalk = type !== 'gemini' || live.freeTalk === true;
  const part = describeSpeaker(w, botId, threadId, handOver(mayTalk));
  return { type, session: await agent.open(w, key, part) };
}
