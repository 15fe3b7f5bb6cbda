/*
 * Opens a conversation with an agent in the user's own ElevenLabs account and returns a signed
 * address for it. The agent is made once for each language, and its id is kept in the live
 * settings; later calls only have a new address signed. Prompt and voice are not stored in the
 * agent but returned with the address, to be applied to the single conversation.
 */
import { textIn } from '../../base/http/input';
import { Refusal } from '../../base/http/refusal';
import { languageOf } from '../../base/words/language';
import type { Workspace } from '../../context';
import { readGroup } from '../../homes/settings/storedConfig';
import { askService } from '../models/askService';
import { elevenlabs } from '../models/voices/elevenlabs';
import { changeConfig } from '../settings/config';
import { type AgentSession, delegateTool, needPass } from './agentSession';
import type { LivePart } from './liveService';

type Ask = (path: string, body?: object) => Promise<unknown>;

/** An agent of the user's own account. Who it is and how it sounds is told to it in each call. */
async function makeAgent(ask: Ask, language: string): Promise<string> {
  // The tool has to exist first, since the agent refers to it by the id that comes back.
  const tool = await ask('/convai/tools', {
    tool_config: {
      ...delegateTool,
      type: 'client',
      expects_response: true,
      response_timeout_secs: 20,
    },
  });
  // The prompt stays empty because each call brings its own. That works only while the overrides
  // below permit a prompt and a voice id; without them the service would not take what
  // openElevenLabs returns. Authentication is switched on, so a conversation needs a signed
  // address.
  const agent = await ask('/convai/agents/create', {
    name: 'Tolva',
    conversation_config: {
      agent: { language, prompt: { prompt: '', tool_ids: [needPass(tool, 'id')] } },
      // The service takes its older voices for English, and the newer for everything else.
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
  return needPass(agent, 'agent_id');
}

/** Has an address signed that opens one conversation with the user's own agent. */
export async function openElevenLabs(
  w: Workspace,
  key: string,
  part: LivePart,
): Promise<AgentSession> {
  const site = w.settings.makersUrl ?? elevenlabs.url;
  const ask: Ask = async (path, body) =>
    (await askService(site + path, { headers: { 'xi-api-key': key }, body })).json();
  // Asked for on every call; only the agent's id is kept, never the signed address.
  const sign = async (agentId: string) => {
    const path = `/convai/conversation/get-signed-url?agent_id=${encodeURIComponent(agentId)}`;
    return needPass(await ask(path), 'signed_url');
  };
  const language = languageOf(w);
  // One field per language, since language and speech model are fixed when the agent is made: for
  // "de" the id lies in elevenLabsAgent_de. A change of language thus makes a second agent and
  // leaves the first id stored.
  const place = `elevenLabsAgent_${language}`;
  // The id is stored before signing, so that if signing fails the next call finds this agent and
  // does not make another.
  const makeAndSign = async () => {
    const agentId = await makeAgent(ask, language);
    changeConfig(w, { live: { [place]: agentId } });
    return sign(agentId);
  };
  const known = textIn(readGroup(w, 'live'), place);
  // Only a refusal by the service leads to a new agent, whose id then replaces the stored one. Any
  // other error goes on to the caller, so a passing failure does not fill the account with agents.
  const signed_url = await (known
    ? sign(known).catch((error) => {
        // The user may have deleted it, or changed the account.
        if (error instanceof Refusal && error.code === 'service_refused') return makeAndSign();
        throw error;
      })
    : makeAndSign());
  const { provider, voice } = readGroup(w, 'tts');
  // The chosen voice belongs to the tts provider, so it is passed on only where that is
  // elevenlabs; otherwise the id stays undefined and no voice is named.
  const voice_id = provider === 'elevenlabs' && voice ? voice : undefined;
  return { signed_url, instructions: part.instructions, voice_id };
}
