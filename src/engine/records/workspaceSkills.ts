/*
 * Reads bot presets, skills and skill burgers out of untyped responses, and leaves out entries
 * without an identifier. Presets and burgers each come from one list. The skills of a bot are
 * merged from several lists that share one normalizer, and its own skills have to be read first,
 * because the shared ones are filtered against them.
 */
import { normalizeModelSelection } from './botSettings';
import { asCleanText, asRecord, asTrue, collect, nonEmptyText } from './coerce';
import { optionalId, optionalLabel, optionalNumber } from './workspaceFields';
import type { BotPreset, Skill, SkillBurger } from './workspaceTypes';

export const normalizeBotPresets = (response: unknown): BotPreset[] =>
  collect(asRecord(response).presets, (value) => {
    const entry = asRecord(value);
    const id = nonEmptyText(entry.id) ?? nonEmptyText(entry.presetId);
    if (id === null) return null;
    // `||` and not `??`, so that an empty title also falls back to the role.
    return {
      id,
      name: asCleanText(entry.name, id),
      title: asCleanText(entry.title) || asCleanText(entry.role),
      description: asCleanText(entry.description),
      color: optionalId(entry.color),
      modelSelection: normalizeModelSelection(entry.modelSelection),
    };
  });

function normalizeSkill(value: unknown): Skill | null {
  const entry = asRecord(value);
  const name = nonEmptyText(entry.name);
  if (name === null) return null;
  // An empty `warnings` list still wins over `review`, because `??` skips only null and undefined.
  // `staged` is true or undefined, never false, as its type demands.
  return {
    name,
    description: asCleanText(entry.description),
    enabled: asTrue(entry.enabled),
    source: optionalId(entry.source),
    path: optionalId(entry.path),
    warnings: collect(entry.warnings ?? entry.review, optionalLabel),
    staged: asTrue(entry.staged) || undefined,
  };
}

/**
 * Returns the skills of the bot, those that wait for approval, and the shared skills that it may
 * use.
 */
export function normalizeSkills(response: unknown): Skill[] {
  const body = asRecord(response);
  const own = collect(body.skills, normalizeSkill);
  const assigned = collect(body.assignedSkills, nonEmptyText);
  // With own skill a, assigned names a and b, and enabled library skills a, b and c, only b
  // remains: a is replaced, and c is neither assigned nor open to every bot.
  const shared = collect(body.library, (value) => {
    const skill = normalizeSkill(value);
    const isAvailable =
      skill && (asRecord(value).everyBot === true || assigned.includes(skill.name));
    // The bot's own skill replaces a shared skill with the same name.
    if (!isAvailable || !skill.enabled || own.some(({ name }) => name === skill.name)) return null;
    return { ...skill, shared: true as const };
  });
  // The flag is set after the spread, so it overrides whatever the raw entry says. Staged skills
  // are not compared with the bot's own, so a name can occur twice.
  return [
    ...own,
    ...collect(body.staged, (entry) => normalizeSkill({ ...asRecord(entry), staged: true })),
    ...shared,
  ];
}

export const normalizeSkillBurgers = (response: unknown): SkillBurger[] =>
  collect(asRecord(response).skills, (value) => {
    const entry = asRecord(value);
    const name = nonEmptyText(entry.name);
    if (name === null) return null;
    return {
      name,
      summary: asCleanText(entry.summary) || asCleanText(entry.description),
      canChange: asTrue(entry.canChange),
      isOff: asTrue(entry.isOff) || undefined,
      sha256: optionalId(entry.sha256),
      botId: optionalId(entry.botId) ?? optionalId(entry.origin),
      updatedAt: optionalNumber(entry.updatedAt),
    };
  });
