/*
 * Gets a signed URL for one conversation with an ElevenLabs agent in the account that the key
 * belongs to. The agent's id is kept in the `live` settings, in a separate field for each
 * language, so a later call requests only the URL. If the service refuses the saved id, a new
 * agent is created and takes its place. The agent itself is saved with an empty prompt, and the
 * instructions and voice are returned beside the URL.
 */
import { ApiError } from '../../base/http/apiError';
import { getText } from '../../base/http/input';
import { languageOf } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { readConfigGroup } from '../../workspaces/settings/storedConfig';
import { callService } from '../models/callService';
import { elevenlabs } from '../models/textToSpeech/elevenlabs';
import { changeConfig } from '../settings/config';
import { type AgentSession, delegateTool, requireResponseField } from './agentSession';
import type { SpeakerSettings } from './liveService';

type SendRequest = (path: string, body?: object) => Promise<unknown>;

/**
 * Creates an agent in the user's own account. Its instructions and voice are sent with each call.
 */
async function createAgent(sendRequest: SendRequest, language: string): Promise<string> {
  // The tool must exist first, because the agent refers to it by its id.
  const tool = await sendRequest('/convai/tools', {
    tool_config: {
      ...delegateTool,
      type: 'client',
      expects_response: true,
      response_timeout_secs: 20,
    },
  });
  const agent = await sendRequest('/convai/agents/create', {
    name: 'Tolva',
    conversation_config: {
      agent: { language, prompt: { prompt: '', tool_ids: [requireResponseField(tool, 'id')] } },
      // ElevenLabs accepts its older voice models only for English, and the newer ones only for
      // other languages.
      ...(language !== 'en' && { tts: { model_id: 'eleven_flash_v2_5' } }),
      conversation: {
        client_events: [
          'audio',
          'interruption',
          'user_transcript',
          'agent_response',
          'agent_response_correction',
          'agent_response_complete',
          'client_tool_call',
        ],
      },
    },
    platform_settings: {
      auth: { enable_auth: true },
      overrides: {
        conversation_config_override: {
          agent: { prompt: { prompt: true } },
          tts: { voice_id: true },
        },
      },
    },
  });
  return requireResponseField(agent, 'agent_id');
}

/** Returns a signed URL that opens one conversation with the agent in the user's account. */
export async function openElevenLabsSession(
  w: Workspace,
  key: string,
  speaker: SpeakerSettings,
): Promise<AgentSession> {
  const site = w.settings.testProviderUrl ?? elevenlabs.url;
  const sendRequest: SendRequest = async (path, body) =>
    (await callService(site + path, { headers: { 'xi-api-key': key }, body })).json();
  const createSignedUrl = async (agentId: string) => {
    const path = `/convai/conversation/get-signed-url?agent_id=${encodeURIComponent(agentId)}`;
    return requireResponseField(await sendRequest(path), 'signed_url');
  };
  const language = languageOf(w);
  // An agent is created for one language, so "de" uses `elevenLabsAgent_de` and a change of
  // language does not overwrite the id for another.
  const agentField = `elevenLabsAgent_${language}`;
  const createAgentAndUrl = async () => {
    const agentId = await createAgent(sendRequest, language);
    // The id is stored before the URL is requested. If that request fails, the next call finds
    // this agent and does not create another one.
    changeConfig(w, { live: { [agentField]: agentId } });
    return createSignedUrl(agentId);
  };
  const savedAgentId = getText(readConfigGroup(w, 'live'), agentField);
  const signed_url = await (savedAgentId
    ? createSignedUrl(savedAgentId).catch((error) => {
        // The user may have deleted the agent or changed the account.
        if (error instanceof ApiError && error.code === 'service_refused')
          return createAgentAndUrl();
        // Other failures say nothing about the agent, so its id stays saved.
        throw error;
      })
    : createAgentAndUrl());
  const { provider, voice } = readConfigGroup(w, 'tts');
  // A voice chosen for another provider means nothing to ElevenLabs, so it is left out.
  const voice_id = provider === 'elevenlabs' && voice ? voice : undefined;
  return { signed_url, instructions: speaker.instructions, voice_id };
}
