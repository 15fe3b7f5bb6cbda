import { normalizeModelSelection } from './choices';
import { asCleanText, asRecord, asTrue, collect, nonEmptyText } from './coerce';
import { optionalId, optionalLabel, optionalNumber } from './workspaceFields';
import type { BotPreset, Skill, SkillBurger } from './workspaceTypes';

export const normalizeBotPresets = (answer: unknown): BotPreset[] =>
  collect(asRecord(answer).presets, (value) => {
    const entry = asRecord(value);
    const id = nonEmptyText(entry.id) ?? nonEmptyText(entry.presetId);
    if (id === null) return null;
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

/** The bot's skills, those that wait for a yes, and what it may use of the shared library. */
export function normalizeSkills(answer: unknown): Skill[] {
  const body = asRecord(answer);
  const own = collect(body.skills, normalizeSkill);
  const given = collect(body.assignedSkills, nonEmptyText);
  const shared = collect(body.library, (value) => {
    const skill = normalizeSkill(value);
    const isOpen = skill && (asRecord(value).everyBot === true || given.includes(skill.name));
    // A skill of its own stands before a shared one of the same name.
    if (!isOpen || !skill.enabled || own.some(({ name }) => name === skill.name)) return null;
    return { ...skill, shared: true as const };
  });
  return [
    ...own,
    ...collect(body.staged, (entry) => normalizeSkill({ ...asRecord(entry), staged: true })),
    ...shared,
  ];
}

export const normalizeSkillBurgers = (answer: unknown): SkillBurger[] =>
  collect(asRecord(answer).skills, (value) => {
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
