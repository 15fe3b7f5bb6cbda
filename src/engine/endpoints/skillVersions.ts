import { translate } from '../../i18n/translate';
import { byteLength } from '../byteLength';
import {
  type ApiResult,
  apiErrorText,
  callApi,
  dedupeInFlight,
  failureResult,
  jsonInit,
} from '../callApi';
import { cutText } from '../shortenText';
import { botPath } from './botPath';
import { type ApiClient, offlineAsFailure } from './callFeatureApi';
import { type SkillEntry, setBotSkillEnabled } from './skillsLibrary';

const SKILL_NAME_RE = /^[a-z0-9]+(?:-[a-z0-9]+)*$/;
const MAX_NAME_LENGTH = 64;
const MAX_FILE_BYTES = 256 * 1024;

/** Returns the first free name of "<name>-v2", "<name>-v3" and so on. */
export function nextSkillVersionName(name: string, takenNames: readonly string[]): string {
  const base = name.replace(/-v\d+$/, '');
  const taken = new Set(takenNames);
  for (let version = 2; ; version += 1) {
    // A large version number needs a shorter base. Otherwise the length limit would cut the
    // number off.
    const start = version > 999 ? cutText(base, 50) : base;
    const candidate = cutText(`${start}-v${version}`, MAX_NAME_LENGTH);
    if (!taken.has(candidate)) return candidate;
  }
}

/**
 * Returns the lines between the two "---" at the start of a SKILL.md, and the opening line before
 * them.
 */
function findFrontMatter(text: string) {
  const [head, opening = '', lines = ''] = /^(---\r?\n)((?:[^\n]*\n)*?)---/.exec(text) ?? [];
  return head === undefined ? null : { opening, lines };
}

const fieldLinePattern = (field: string) => new RegExp(`^${field}:[^\\r\\n]*`, 'm');

export function renameSkillFrontMatter(text: string, name: string): string {
  const nameLine = `name: ${name}`;
  const front = findFrontMatter(text);
  if (!front) return ['---', nameLine, `description: ${name}`, '---', '', text].join('\n');
  const { opening, lines } = front;
  const lineEnd = opening.slice(3);
  const known = fieldLinePattern('name').exec(lines);
  const [before, after] = known
    ? [lines.slice(0, known.index), lines.slice(known.index + known[0].length)]
    : ['', lineEnd + lines];
  return opening + before + nameLine + after + text.slice(opening.length + lines.length);
}

export function skillDescription(text: string): string {
  const [line = ''] =
    fieldLinePattern('description').exec(findFrontMatter(text)?.lines ?? '') ?? [];
  const rest = line.slice('description:'.length).trim();
  return cutText(rest.replace(/^["'>|-]+\s*/, ''), 1024);
}

export interface SkillCopy {
  name: string;
  /** The previous version could not be disabled. */
  oldStillOn?: true;
}

/**
 * Saves an edited SKILL.md as a new skill, because the engine never overwrites one. The previous
 * version is disabled afterwards.
 */
export async function copySkillAsNewVersion(
  client: ApiClient,
  botId: string,
  skill: SkillEntry,
  editedText: string,
  ownNames: readonly string[],
): Promise<ApiResult<SkillCopy>> {
  const name = nextSkillVersionName(skill.name, ownNames);
  // Users may have given the old skill a name that breaks the rules. The name of the new version
  // may then break them too.
  if (!SKILL_NAME_RE.test(name) && SKILL_NAME_RE.test(skill.name)) {
    return failureResult(400, { error: 'bad name' });
  }
  const text = renameSkillFrontMatter(editedText, name);
  if (byteLength(text) > MAX_FILE_BYTES) {
    return failureResult(413, { error: 'SKILL.md > 256 KiB' });
  }
  const copy = {
    name,
    description: skillDescription(text) || skill.description || name,
    source: `edited from ${skill.name}`,
    text,
    enabled: true,
  };
  const saved = await dedupeInFlight(`skill-new:${botId}:${name}`, () =>
    callApi(client, `${botPath(botId)}/skill-template`, jsonInit('POST', copy), (body) => body),
  );
  if (!saved.ok) return saved;
  if (saved.value.installed === false) {
    const reason = translate('Новая версия не сохранена, прежняя работает дальше.');
    return failureResult(409, { error: apiErrorText(saved.value) || reason });
  }
  const switchedOff = await offlineAsFailure(setBotSkillEnabled(client, botId, skill.name, false));
  return { ok: true, value: switchedOff.ok ? { name } : { name, oldStillOn: true } };
}
