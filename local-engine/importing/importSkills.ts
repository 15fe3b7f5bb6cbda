import {
  countPart,
  type ImportContents,
  noteShortened,
} from '../../src/engine/migration/importContents';
import { type JsonItem, parseItem } from '../../src/engine/migration/jsonStream';
import type { ImportedSkill } from '../../src/engine/migration/migrationDocument';
import { readSkill } from '../../src/engine/migration/readDocument';
import { type RedactionCounter, redactImportSecrets } from '../../src/engine/migration/redaction';
import { createTextHasher } from '../base/database/importedTexts';
import type { Workspace } from '../context';
import { createSkillImporter, MAX_SKILL_LENGTH, readSkillText } from './importAgent';
import { hasReceived, notePart, type PartReceiver } from './importedParts';

/** A skill, or a document with the skills into which it was split. */
interface Whole {
  list: 'documents' | 'skills';
  name: string;
  pieces: { hash: string; number: number; json: JsonItem }[];
}

/** All pieces of a document are stored in one step, so there cannot be thousands. */
const MAX_PIECES = 50;

/**
 * Most of a very long text is never stored, and removing its secrets would block the engine. What is
 * left has room for a secret that begins just before the end of the stored text.
 */
export function parseSkill(json: JsonItem): ImportedSkill {
  const skill = readSkill(parseItem(json) as ImportedSkill);
  return { ...skill, instructions: skill.instructions.trim().slice(0, 2 * MAX_SKILL_LENGTH) };
}

/** Whether a piece follows another one. Its description ends with its number, as in "Pruning (2/3)". */
const isLaterPiece = ({ file_name, description }: ImportedSkill): boolean =>
  Boolean(file_name) && Number(/ \((\d+)\/\d+\)$/.exec(description)?.[1] ?? 1) > 1;

function* readWholes(
  received: JsonItem[],
  contents: ImportContents,
): Generator<undefined, Whole[]> {
  const hashOf = createTextHasher();
  const wholes: Whole[] = [];
  for (const [index, json] of received.entries()) {
    const skill = parseSkill(json);
    const list = skill.file_name ? 'documents' : 'skills';
    const name = skill.file_name || skill.name;
    const text = readSkillText(skill);
    if (!text) countPart(contents[list], 'empty');
    else {
      const piece = { hash: hashOf('skill', text), number: index + 1, json };
      const last = wholes.at(-1);
      if (isLaterPiece(skill) && last?.name === name && last.pieces.length < MAX_PIECES)
        last.pieces.push(piece);
      else wholes.push({ list, name, pieces: [piece] });
      noteShortened(contents, { kind: list, name }, skill.instructions, MAX_SKILL_LENGTH);
    }
    yield;
  }
  return wholes;
}

/** Adds the new skills and documents of an agent to its bot. If one piece is new, all of them come. */
export function* importSkills(
  w: Workspace,
  { botId, maker, contents }: PartReceiver,
  skills: JsonItem[],
  secrets: RedactionCounter,
): Generator<undefined> {
  const addSkill = createSkillImporter(w, botId, maker);
  for (const { list, pieces } of yield* readWholes(skills, contents)) {
    const isKnown = pieces.every(({ hash }) => hasReceived(w, botId, hash));
    countPart(contents[list], isKnown ? 'known' : 'stored');
    const cleaned = [];
    for (const piece of isKnown ? [] : pieces) {
      const skill = redactImportSecrets(parseSkill(piece.json), 'history', secrets);
      cleaned.push({ ...piece, skill });
      yield;
    }
    for (const { skill, number, hash } of cleaned) {
      addSkill(skill, number);
      notePart(w, botId, hash);
    }
    yield;
  }
}
