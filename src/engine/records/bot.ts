/*
 * Turns an untyped bot record into a `Bot`, or into null if it lacks an ID. `normalizeBot()` first
 * decides whether this is the user's default bot, because that decides the name and description
 * and is passed on to the reading of messages. It then builds the required fields with their
 * defaults and adds the optional ones one after another to the same object. An optional field that
 * is missing or invalid gets no key, while null is kept where it has a meaning of its own.
 */
import { isPredecessorAgentName } from '../../i18n/botText';
import { currentLanguage, translate } from '../../i18n/translate';
import { hasSharedBot } from '../sharedBots';
import { cutText } from '../shortenText';
import {
  asApprovalMode,
  asComputerKind,
  normalizeFallback,
  normalizeModelSelection,
} from './botSettings';
import {
  asCleanText,
  asLabel,
  asName,
  asNumber,
  asRecord,
  asSentText,
  asTrue,
  collect,
  hasFields,
  nonEmptyText,
  numberOrNull,
  type RawRecord,
} from './coerce';
import { copyBooleans, copyFlags, copyIds, copyNumbers } from './copyFields';
import { normalizeLease } from './lease';
import { normalizeMessagePage } from './message';
import { normalizeThread } from './thread';
import type { Bot, BotVoice } from './types';

/**
 * Arrays and empty objects pass too; null needs its own check because its `typeof` is also
 * "object".
 */
const isObject = (value: unknown) => typeof value === 'object' && value !== null;

/** A shared bot is never the user's own default bot, even if it has the same name. */
function isDefaultBot(id: string, raw: RawRecord): boolean {
  if (isObject(raw.shared)) return false;
  // Null means that the engine says the bot is not shared, which overrules the memory of this
  // device. If the field is missing, that memory decides.
  if (raw.shared !== null && hasSharedBot(id)) return false;
  return Boolean(raw.defaultBot) || isPredecessorAgentName(raw.name);
}

/**
 * Null stands for no override. A "fish" provider with an empty agent ID stays valid and just loses
 * the ID: `{ provider: 'fish', fishAgentId: '' }` becomes `{ provider: 'fish' }`.
 */
function readLiveOverride(value: unknown): BotVoice['liveOverride'] {
  const { provider, fishAgentId } = asRecord(value);
  if (provider === 'openai') return { provider };
  if (provider !== 'fish') return null;
  const agentId = nonEmptyText(fishAgentId);
  return agentId ? { provider, fishAgentId: agentId } : { provider };
}

/**
 * Voice notes are on unless the value is exactly false. `voiceNoteEveryReply` has three states,
 * and null means that neither true nor false was sent.
 */
const readVoice = (raw: RawRecord): BotVoice => ({
  speakReplies: asTrue(raw.speakReplies),
  voiceNotes: raw.voiceNotes !== false,
  voicePlaybackRate: numberOrNull(raw.voicePlaybackRate),
  voiceNoteEveryReply:
    typeof raw.voiceNoteEveryReply === 'boolean' ? raw.voiceNoteEveryReply : null,
  liveOverride: readLiveOverride(raw.liveOverride),
});

/**
 * A folder without an ID gives null, which `collect()` drops from the list.
 */
function readProject(item: unknown): NonNullable<Bot['projects']>[number] | null {
  const raw = asRecord(item);
  const id = nonEmptyText(raw.id);
  if (id === null) return null;
  return {
    id,
    name: cutText(asCleanText(raw.name, '—'), 80),
    emoji: cutText(asSentText(raw.emoji), 8),
  };
}

/**
 * A count that is not a number becomes 0, even the string "4".
 */
function readThreadCounts(value: unknown): Bot['threadCounts'] {
  const raw = asRecord(value);
  return {
    open: asNumber(raw.open),
    settled: asNumber(raw.settled),
    archived: asNumber(raw.archived),
    runs: asNumber(raw.runs),
    settledMore: asNumber(raw.settledMore),
  };
}

function addModels(bot: Bot, raw: RawRecord): void {
  const modelSelection = normalizeModelSelection(raw.modelSelection);
  const engine = nonEmptyText(raw.engine);
  const model = nonEmptyText(raw.model);
  // A valid selection wins over the older pair of fields, which is used just if both of its halves
  // are there. A bot therefore has one format or the other, not both.
  if (modelSelection) {
    bot.modelSelection = modelSelection;
  } else if (engine && model) {
    bot.legacyEngineSeq81 = engine;
    bot.legacyModelSeq81 = model;
  }
}

function addPermissions(bot: Bot, raw: RawRecord): void {
  const approvalMode = asApprovalMode(raw.approvalMode);
  if (approvalMode) bot.approvalMode = approvalMode;
  copyBooleans(bot, raw, ['autoApprove', 'browser']);
  // Null is kept as an answer of its own. An empty object adds nothing, so the field stays out.
  if (raw.approvalGrant === null) {
    bot.approvalGrant = null;
  } else if (hasFields(raw.approvalGrant)) {
    bot.approvalGrant = {};
    copyFlags(bot.approvalGrant, raw.approvalGrant, ['threadOnly']);
    copyIds(bot.approvalGrant, raw.approvalGrant, ['threadId']);
  }
  // An empty list is left out here, while an empty `mcpServers` array below is kept, because there
  // null, an empty list and a missing field are three different states.
  if (Array.isArray(raw.toolsOff) && raw.toolsOff.length > 0) {
    bot.toolsOff = collect(raw.toolsOff, asName);
  }
  if (raw.mcpServers === null) bot.mcpServers = null;
  else if (Array.isArray(raw.mcpServers)) bot.mcpServers = collect(raw.mcpServers, asName);
}

/**
 * Callers have to expect null for a record without an `id` or `threadId`.
 */
export function normalizeBot(value: unknown): Bot | null {
  const raw = asRecord(value);
  const id = nonEmptyText(raw.id);
  const threadId = nonEmptyText(raw.threadId);
  if (id === null || threadId === null) return null;

  const isDefault = isDefaultBot(id, raw);
  const { messages, hasMore } = normalizeMessagePage(raw, isDefault);
  // The description is fixed in the current language at this moment, so the record has to be read
  // again after the language changes. An empty text in `descriptions` does not fall back to
  // `description`, because `??` skips just null and undefined.
  const bot: Bot = {
    id,
    threadId,
    name: isDefault ? 'Tolva' : asLabel(raw.name, 'Ассистент'),
    description: isDefault
      ? translate('Личный консьерж для повседневных задач и вдумчивых разговоров.')
      : asCleanText(asRecord(raw.descriptions)[currentLanguage()] ?? raw.description),
    isDefault,
    tasks: collect(raw.tasks, normalizeThread),
    messages,
    hasMore,
    busy: raw.busy === true || raw.activity === 'working',
    fallback: normalizeFallback(raw.fallback),
    voice656: readVoice(raw),
  };
  // Keeps the name as it was sent if the shown one differs: "Composio  helper" is shown as
  // "Connections helper".
  if (typeof raw.name === 'string' && raw.name !== bot.name) bot.rawName = raw.name;
  if (raw.shared === null) bot.shared = null;
  else if (isObject(raw.shared)) bot.shared = normalizeLease(raw.shared);
  if (Array.isArray(raw.projects)) bot.projects = collect(raw.projects, readProject, 100);
  copyIds(bot, raw, ['mainThreadId', 'activity', 'color', 'liveVoice', 'cwd', 'refusedRequest']);
  copyFlags(bot, raw, ['waitingForTeammates']);
  copyNumbers(bot, raw, ['turnStartedAt']);
  const computer = asComputerKind(raw.computer);
  if (computer) bot.computer = computer;
  addModels(bot, raw);
  addPermissions(bot, raw);
  if (isObject(raw.threadCounts)) bot.threadCounts = readThreadCounts(raw.threadCounts);
  // These two flags accept any truthy value, such as 1, unlike `busy`, which needs exactly true.
  if (raw.hidden) bot.hidden = true;
  if (raw.chiefOfStaff) bot.chiefOfStaff = true;
  if (isObject(raw.movedTo)) bot.movedAway = true;
  return bot;
}
