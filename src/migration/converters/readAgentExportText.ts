/*
 * Turns text that a user pasted or loaded into a summarized package document. readAgentExportText
 * checks the length, lets parseExportJson find the JSON, redacts it and passes the result to
 * classifyAgentExport. That either converts a Grok Bot export or describes a package as it stands.
 * Input that fails a step ends in an error whose translated message is meant for the user.
 */
import { BACKUP_FORMAT, PACKAGE_FORMAT } from '../../engine/migration/agentPackage';
import {
  firstTrimmedText,
  type Json,
  recordOf,
  recordsOf,
  trimmed,
} from '../../engine/migration/fields';
import { readPackageLists } from '../../engine/migration/packageToMigration';
import { type RedactionReport, redactImportValue } from '../../engine/migration/redaction';
import { isRecord } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';
import { type AgentExportSummary, grokExportToPackage } from './grokBot';

export type { AgentExportSummary } from './grokBot';

/** The maximum length of an export, in characters. */
export const EXPORT_TEXT_LIMIT = 4 * 1024 * 1024;

/** Extracts the JSON from a text that may also contain other parts of a chat response. */
export function parseExportJson(text: string): unknown {
  const cleaned = text.replace(/^\uFEFF/, '').trim();
  // Stops at the first closing fence. If a skill inside the JSON contains a fence itself, this
  // part is cut short and fails to parse, and the slice between the outer braces takes over.
  const fenced = /```(?:json)?\s*([\s\S]*?)```/i.exec(cleaned)?.[1]?.trim();
  const [from, to] = [cleaned.indexOf('{'), cleaned.lastIndexOf('}')];
  // The whole text comes first, so that pure JSON with a fenced example in one of its strings is
  // not mistaken for a chat response. The slice is false when there is no pair of braces, and the
  // loop skips it.
  const candidates = [cleaned, fenced, from >= 0 && from < to && cleaned.slice(from, to + 1)];
  for (const candidate of candidates) {
    if (!candidate) continue;
    try {
      return JSON.parse(candidate);
    } catch {
      // This part of the text is not JSON, so the next one is tried.
    }
  }
  throw new Error(
    translate('Не удалось прочитать JSON. Нужен экспорт целиком или файл .json, .md или .txt.'),
  );
}

const grokFields = [
  'instructions',
  'memories',
  'user_facts',
  'skills',
  'routines',
  'apps',
  'handover',
];

/**
 * A declared format decides before the fields do, because a package may also list its agents under
 * bots with fields such as skills. Without a format, one bot with one of these fields is enough,
 * even if its value is empty.
 */
function isGrokExport(value: Json): boolean {
  if (value.format === 'grok-bot-export' || value.format === 'openkova.grok/1') return true;
  if (value.format === PACKAGE_FORMAT || value.format === BACKUP_FORMAT) return false;
  return recordsOf(value.bots).some((bot) => grokFields.some((field) => field in bot));
}

function describePackage(value: Json): AgentExportSummary {
  const lists = readPackageLists(value);
  const agents = lists.agents.map((agent) => {
    const name = trimmed(agent.name) || translate('Агент без имени');
    const key = firstTrimmedText(agent, 'key', 'id');
    // The owner may be given as a name or a key. A routine without an owner counts for no agent
    // but is still part of the total below.
    const agentRoutines = lists.routines.filter((one) => {
      const owner = firstTrimmedText(one, 'agent', 'bot', 'botId');
      return owner && (owner === trimmed(agent.name) || owner === key);
    });
    const skills = Array.isArray(agent.skills) ? agent.skills.length : 0;
    return { name, skills, routines: agentRoutines.length, memories: 0 };
  });
  return {
    document: value,
    sourceLabel: value.format === BACKUP_FORMAT ? 'Tolva JSON backup' : 'Agent package',
    agents,
    skills: lists.skills.length,
    routines: lists.routines.length,
    warnings: [
      translate('Перед импортом движок ещё раз проверит содержимое и безопасность пакета.'),
    ],
  };
}

/**
 * Detects the format of a parsed export and summarizes it. Throws errors with messages for the
 * user.
 */
export function classifyAgentExport(value: unknown): AgentExportSummary {
  if (!isRecord(value)) {
    throw new Error(translate('Нужен JSON-объект экспорта, а не список или обычный текст.'));
  }
  if (isGrokExport(value)) return grokExportToPackage(value);
  // Bots without any Grok field get here and count as a package, for example
  // {"bots":[{"key":"a","name":"Ada"}]}.
  const isKnown =
    value.format === PACKAGE_FORMAT ||
    value.format === BACKUP_FORMAT ||
    recordsOf(recordOf(value.package).agents).length > 0 ||
    recordsOf(value.bots).length > 0;
  if (isKnown) return describePackage(value);
  throw new Error(
    translate('Это не похоже на экспорт Grok Bot, пакет агентов или JSON-копию Tolva.'),
  );
}

/** Parses an export that was pasted or selected as a text file, and redacts its secrets. */
export function readAgentExportText(
  text: string,
): AgentExportSummary & { redaction: RedactionReport } {
  if (!text.trim()) throw new Error(translate('Нужен файл или текст экспорта.'));
  if (text.length > EXPORT_TEXT_LIMIT) {
    throw new Error(
      translate(
        'Файл больше 4 МБ. Экспорт нужно разделить на части и импортировать их по очереди.',
      ),
    );
  }
  const parsed = parseExportJson(text);
  // Redaction runs before classification, so the summary and the document are both built from the
  // redacted value.
  const { value, report } = redactImportValue(parsed);
  const summary = classifyAgentExport(value);
  const hidden = report.total_redacted;
  const warning = translate('mig.redacted_warning', { value0: hidden });
  const warnings = hidden > 0 ? [...summary.warnings, warning] : summary.warnings;
  return { ...summary, warnings, redaction: report };
}
