import {
  countPart,
  type ImportContents,
  noteShortened,
} from '../../src/engine/migration/importContents';
import { parseItem } from '../../src/engine/migration/jsonStream';
import type { ImportedSkill } from '../../src/engine/migration/migrationDocument';
import { readSkill } from '../../src/engine/migration/readDocument';
import { type RedactionCounter, redactImportSecrets } from '../../src/engine/migration/redaction';
import { slugify } from '../../src/engine/migration/text';
import { hashOf } from '../base/ids';
import type { Workspace } from '../context';
import { deleteSkill, findSkill } from '../workspaces/skills/skills';
import { createSkillImporter, MAX_SKILL_LENGTH, readSkillText } from './importAgent';
import {
  markReplaced,
  matchParts,
  type PartKey,
  type PartOutcome,
  type PartReceiver,
  type PartTarget,
  readPartNotes,
  receivePart,
} from './importedParts';

/** A skill, or a document with the skills into which it was split. */
interface Whole {
  kind: 'document' | 'skill';
  name: string;
  pieces: SkillPart[];
}

interface SkillPart extends PartKey {
  number: number;
  json: Uint8Array;
}

const lists = { document: 'documents', skill: 'skills' } as const;

/**
 * Most of a very long text is never stored, and removing its secrets would block the engine. What is
 * left has room for a secret that begins just before the end of the stored text.
 */
function parseSkill(json: Uint8Array): ImportedSkill {
  const skill = readSkill(parseItem(json) as ImportedSkill);
  return { ...skill, instructions: skill.instructions.trim().slice(0, 2 * MAX_SKILL_LENGTH) };
}

/** The description of a piece ends with its number, as in "Pruning.md (2/3)". */
const pieceOf = ({ file_name, description }: ImportedSkill): number =>
  file_name ? Number(/ \((\d+)\/\d+\)$/.exec(description)?.[1] ?? 1) : 1;

function* readWholes(
  received: Uint8Array[],
  contents: ImportContents,
): Generator<undefined, Whole[]> {
  const wholes: Whole[] = [];
  for (const [index, json] of received.entries()) {
    const skill = parseSkill(json);
    const kind = skill.file_name ? 'document' : 'skill';
    const text = readSkillText(skill);
    const name = skill.file_name || slugify(skill.name) || skill.name;
    const piece = pieceOf(skill);
    if (!text) countPart(contents[lists[kind]], 'empty');
    else {
      if (piece === 1 || wholes.at(-1)?.name !== name) wholes.push({ kind, name, pieces: [] });
      const version = hashOf(text);
      // The name of a document can itself end with a number.
      const place = piece > 1 ? `${name}\n${piece}` : name;
      wholes.at(-1)?.pieces.push({ name: place, version, number: index + 1, json });
      const part = { kind: lists[kind], name: skill.file_name || skill.name };
      noteShortened(contents, part, skill.instructions, MAX_SKILL_LENGTH);
    }
    yield;
  }
  return wholes;
}

/** Adds the new and changed skills and documents of an agent to its bot. */
export function* importSkills(
  w: Workspace,
  { botId, maker, contents }: PartReceiver,
  skills: Uint8Array[],
  secrets: RedactionCounter,
): Generator<undefined> {
  const wholes = yield* readWholes(skills, contents);
  const addSkill = createSkillImporter(w, botId, maker);
  const target: PartTarget<SkillPart> = {
    read(item) {
      const skill = findSkill(w, botId, item);
      return skill && { content: hashOf(skill.text), isOff: skill.isEnabled === 0 };
    },
    add: ({ json, number }) =>
      addSkill(redactImportSecrets(parseSkill(json), 'history', secrets), number),
    remove: (item) => deleteSkill(w, botId, item),
  };
  for (const kind of ['document', 'skill'] as const) {
    const own = wholes.filter((whole) => whole.kind === kind);
    const notes = yield* readPartNotes(w, botId, kind);
    const parts = own.flatMap(({ pieces }) => pieces);
    // Replaced versions show whether a document is an earlier one. For all others, only what is here
    // counts.
    const received = yield* matchParts(parts, notes);
    const known = yield* matchParts(
      parts,
      notes.filter(({ item }) => item !== ''),
    );
    const current = new Set<string>();
    for (const { name, pieces } of own) {
      const outcomes = new Set<PartOutcome>();
      // An earlier version of a document has nothing new, and a piece that was replaced since.
      const isEarlier =
        pieces.some((piece) => received.get(piece)?.item === '') &&
        pieces.every((piece) => received.get(piece)?.version === piece.version);
      if (!isEarlier) current.add(name);
      for (const piece of isEarlier ? [] : pieces) {
        outcomes.add(receivePart(w, { botId, kind }, piece, known.get(piece), target));
        yield;
      }
      const outcome = (['stored', 'kept'] as const).find((one) => outcomes.has(one)) ?? 'known';
      countPart(contents[lists[kind]], outcome);
    }
    // These pieces are left over from documents that have become shorter.
    const used = new Set(known.values());
    for (const note of notes) {
      const [name = '', piece] = note.name.split('\n');
      if (!piece || !note.item || used.has(note) || !current.has(name)) continue;
      const here = target.read(note.item);
      if (here?.content !== note.content || !here.isOff) continue;
      target.remove(note.item);
      markReplaced(w, note);
      yield;
    }
  }
}
