import { countPart } from '../../src/engine/migration/importContents';
import { parseItem } from '../../src/engine/migration/jsonStream';
import type { ImportedSkill } from '../../src/engine/migration/migrationDocument';
import { readSkill } from '../../src/engine/migration/readDocument';
import { type RedactionCounter, redactImportSecrets } from '../../src/engine/migration/redaction';
import { hashOf } from '../base/ids';
import type { Workspace } from '../context';
import { deleteSkill, findSkill } from '../workspaces/skills/skills';
import { addImportedSkill, readImportedSkill, type SkillToAdd } from './importAgent';
import { extendVersion, type PartReceiver, type PartTarget, receivePart } from './receivedParts';

/** A skill, or a document with the skills into which it was split. */
interface SkillPart {
  kind: 'documents' | 'skills';
  version: string;
  exportedAt?: number;
  skills: { number: number; json: Uint8Array }[];
}

/** In bytes. Each part is stored at once, so a longer document becomes several parts. */
const MAX_PART_SIZE = 16 * 1024 * 1024;

const parseSkill = (json: Uint8Array) => readSkill(parseItem(json) as ImportedSkill);

/** Returns the parts by their names. */
function* groupSkills({ contents }: PartReceiver, received: Uint8Array[]) {
  const parts = new Map<string, SkillPart>();
  const sizes = new Map<string, number>();
  for (const [index, json] of received.entries()) {
    const { name, instructions, file_name, created_at: exportedAt } = parseSkill(json);
    const text = instructions.trim();
    yield;
    const kind = file_name ? 'documents' : 'skills';
    if (!text) {
      countPart(contents[kind], 'empty');
      continue;
    }
    const base = file_name || name;
    const size = sizes.get(base) ?? 0;
    sizes.set(base, size + json.length);
    const volume = Math.floor(size / MAX_PART_SIZE);
    const key = volume > 0 ? `${base} ${volume + 1}` : base;
    const part = parts.get(key) ?? { kind, version: '', exportedAt, skills: [] };
    part.version = extendVersion(part.version, text);
    part.skills.push({ number: index + 1, json });
    parts.set(key, part);
  }
  return parts;
}

/** Adds the new and changed skills and documents of an agent to its bot. */
export function* importSkills(
  w: Workspace,
  receiver: PartReceiver,
  received: Uint8Array[],
  secrets: RedactionCounter,
): Generator<undefined> {
  const { botId, maker, earlierImport, contents } = receiver;
  const target: PartTarget<SkillToAdd> = {
    read(name) {
      const skill = findSkill(w, botId, name);
      return skill && { content: hashOf(skill.text), isOff: skill.isEnabled === 0 };
    },
    find({ name, headFor, textFor }) {
      const skill = findSkill(w, botId, name);
      if (!skill) return undefined;
      const head = headFor(name);
      // The texts of imported skills cannot be edited.
      const isEarlier = skill.source === maker && skill.text.startsWith(head);
      const earlierText = isEarlier ? skill.text.slice(head.length).trim() : undefined;
      return { item: name, isSame: skill.text === textFor(name), earlierText };
    },
    add: (skill) => addImportedSkill(w, botId, skill, maker),
    remove: (name) => deleteSkill(w, botId, name),
  };
  for (const [name, part] of yield* groupSkills(receiver, received)) {
    const { kind, version, exportedAt, skills } = part;
    function* readPieces(): Generator<SkillToAdd> {
      for (const { number, json } of skills) {
        const redacted = redactImportSecrets(parseSkill(json), 'history', secrets);
        yield readImportedSkill(redacted, number);
      }
    }
    const document = { version, exportedAt, pieces: readPieces() };
    const key = { botId, kind: 'skill', name } as const;
    countPart(contents[kind], yield* receivePart(w, key, document, target, earlierImport));
    yield;
  }
}
