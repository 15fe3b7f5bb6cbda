/*
 * Builds and measures the body that carries one agent to a cloud account. The agent is copied down
 * to the chosen cards and threads, a manifest is made from that copy, and both go into an envelope
 * that jsonBody fills with the stored messages. An estimate does this once. Packing redacts the
 * document first and then builds several times around one manifest object that it changes in
 * between, so the order of those steps decides what the hash covers.
 */
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex } from '@noble/hashes/utils.js';
import { getCardKey } from '../../engine/migration/buildDocument';
import { readChunks } from '../../engine/migration/inflate';
import type { MigrationAgent, MigrationDocument } from '../../engine/migration/migrationDocument';
import { redactExceptChats } from '../../engine/migration/redactDocument';
import { type ChatStore, jsonBody } from './chatStore';
import type { CloudChoice, CloudTarget } from './types';

const CLOUD_TRANSFER_FORMAT = 'tolva.cloud-transfer/v1';

/**
 * Copies the parts of an agent that the user has selected. Memory cards may quote chats. Quotes
 * from chats that were not selected are removed.
 */
function buildCloudAgent(agent: MigrationAgent, choice: CloudChoice) {
  let strippedExcerpts = 0;
  const { source_agent_id, key, name, title, description, passport } = agent;
  // The disabled ids are compared with the key that getCardKey makes from agent and card, not with
  // the card's bare id. Since disabled cards are filtered out here, the copies can all say
  // enabled.
  const cards = passport.cards
    .filter(
      (card) => choice.includePassport && !choice.disabledCardIds.has(getCardKey(agent, card)),
    )
    .map(({ id, category, title, body, confidence, diff_state, source_refs }) => ({
      id,
      category,
      title,
      body,
      confidence,
      enabled: true,
      diff_state,
      source_refs: source_refs.map(({ source_thread, source_message_id, ts, excerpt }) => {
        // An excerpt that is already empty loses nothing and is not counted. If only t1 is chosen,
        // a quote from t2 is emptied and counted, but its reference stays.
        const isStripped = excerpt !== '' && !choice.threadIds.has(source_thread);
        if (isStripped) strippedExcerpts += 1;
        return {
          source_thread,
          source_message_id,
          ...(ts !== undefined && { ts }),
          excerpt: isStripped ? '' : excerpt,
        };
      }),
    }));
  // Skills, routines and connections go out empty. The threads are filtered but not cloned,
  // because the chat store finds messages by the thread object.
  const copy: MigrationAgent = {
    source_agent_id,
    key,
    name,
    ...(title && { title }),
    ...(description && { description }),
    skills: [],
    routines: [],
    connections: [],
    passport: { generated_at: passport.generated_at, cards },
    archive_threads: agent.archive_threads.filter((one) =>
      choice.threadIds.has(one.source_thread_id),
    ),
  };
  return { agent: copy, strippedExcerpts };
}

interface Manifest {
  target_account_id: string;
  target_workspace_label: string;
  include_passport: boolean;
  selected_archive_thread_ids: string[];
  estimated_bytes: number;
  confirmed_by_user_at?: number;
}

/**
 * The same manifest object sits at the top and in cloud_transfer, so a later change to it shows in
 * both places of the next build.
 */
function createEnvelope(document: MigrationDocument, agent: MigrationAgent, manifest: Manifest) {
  const { openkova_package_v2: _, team_graph: __, cloud_transfer: ___, ...rest } = document;
  const migration = { ...rest, agents: [agent], cloud_transfer: manifest };
  return { format: CLOUD_TRANSFER_FORMAT, manifest, migration };
}

function prepareEnvelope(
  document: MigrationDocument,
  agentId: string,
  choice: CloudChoice,
  target: CloudTarget,
) {
  const source = document.agents.find(({ source_agent_id }) => source_agent_id === agentId);
  if (!source) return null;
  const { agent, strippedExcerpts } = buildCloudAgent(source, choice);
  // The thread ids come from the copied threads, so a chosen id that this agent does not have is
  // left out.
  const manifest: Manifest = {
    target_account_id: target.account_id,
    target_workspace_label: target.workspace_label,
    include_passport: choice.includePassport,
    selected_archive_thread_ids: agent.archive_threads.map((one) => one.source_thread_id),
    estimated_bytes: 0,
  };
  return { agent, strippedExcerpts, manifest };
}

/**
 * An unknown agent gives 0 here, whereas packForCloud throws.
 */
export function estimateCloudBytes(
  chats: ChatStore,
  document: MigrationDocument,
  agentId: string,
  choice: CloudChoice,
  target: CloudTarget,
): number {
  const prepared = prepareEnvelope(document, agentId, choice, target);
  return prepared
    ? jsonBody(createEnvelope(document, prepared.agent, prepared.manifest), chats).size
    : 0;
}

/**
 * Hashes piece by piece, so a large body need not be in memory as a whole.
 */
async function hashBlob(content: Blob): Promise<string> {
  const hash = sha256.create();
  for await (const piece of readChunks(content.stream())) hash.update(piece);
  return bytesToHex(hash.digest());
}

/**
 * Builds the request for the cloud transfer. The idempotency key depends only on the content, not
 * on the time of the confirmation.
 */
export async function packForCloud(
  chats: ChatStore,
  document: MigrationDocument,
  agentId: string,
  choice: CloudChoice,
  target: CloudTarget,
  confirmedAt?: number,
) {
  const redacted = redactExceptChats(document);
  const prepared = prepareEnvelope(redacted, agentId, choice, target);
  if (!prepared) throw new Error('agent_not_in_document');
  const { agent, manifest, strippedExcerpts } = prepared;
  // A function, because each call must see the manifest as it is at that moment. If the first pass
  // measures 5000 bytes with a 0 in both places, writing 5000 there adds three digits twice, and
  // the second pass measures 5006.
  const buildBody = () => jsonBody(createEnvelope(redacted, agent, manifest), chats);
  // The body contains its own size. The first pass measures it without the final number, the
  // second one with it.
  for (const _pass of [1, 2]) manifest.estimated_bytes = buildBody().size;
  // Must come before the confirmation time is set, or each attempt would get another key. Sixteen
  // hex digits keep 64 bits of the hash.
  const key = (await hashBlob(buildBody())).slice(0, 16);
  if (confirmedAt !== undefined) manifest.confirmed_by_user_at = confirmedAt;
  return {
    agent,
    strippedExcerpts,
    idempotencyKey: `${document.migration_id}:${key}`,
    body: buildBody(),
    messageKeys: agent.archive_threads.flatMap((one) =>
      [...chats.getFingerprints(one)].map(({ key }) => key),
    ),
  };
}
