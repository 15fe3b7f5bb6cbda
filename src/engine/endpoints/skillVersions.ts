import { translate } from '../../i18n/translate';
import {
  type ApiResult,
  apiErrorText,
  callApi,
  dedupeInFlight,
  failureResult,
  jsonInit,
} from '../callApi';
import { cutText } from '../records/coerce';
import { botPath } from './botPath';
import { type ApiClient, offlineAsFailure } from './callFeatureApi';
import { type SkillEntry, setBotSkillEnabled } from './skillsLibrary';

const SKILL_NAME_RE = /^[a-z0-9]+(?:-[a-z0-9]+)*$/;
const longestName = 64;
const mostBytes = 256 * 1024;

/** The first free "<name>-v2", "<name>-v3" and so on. */
export function nextSkillVersionName(name: string, takenNames: readonly string[]): string {
  const base = name.replace(/-v\d+$/, '');
  const taken = new Set(takenNames);
  for (let version = 2; ; version += 1) {
    // Cut off, the numbers of a long name would all give the same.
    const start = version > 999 ? cutText(base, 50) : base;
    const candidate = cutText(`${start}-v${version}`, longestName);
    if (!taken.has(candidate)) return candidate;
  }
}

/** The lines between the two "---" at the very start of a SKILL.md, and where they stand. */
function findFrontMatter(text: string) {
  const [head, opening = '', lines = ''] = /^(---\r?\n)((?:[^\n]*\n)*?)---/.exec(text) ?? [];
  return head === undefined ? null : { opening, lines };
}

const lineOf = (field: string) => new RegExp(`^${field}:[^\\r\\n]*`, 'm');

export function renameSkillFrontMatter(text: string, name: string): string {
  const nameLine = `name: ${name}`;
  const front = findFrontMatter(text);
  if (!front) return ['---', nameLine, `description: ${name}`, '---', '', text].join('\n');
  const { opening, lines } = front;
  const lineEnd = opening.slice(3);
  const known = lineOf('name').exec(lines);
  const [before, after] = known
    ? [lines.slice(0, known.index), lines.slice(known.index + known[0].length)]
    : ['', lineEnd + lines];
  return opening + before + nameLine + after + text.slice(opening.length + lines.length);
}

export function skillDescription(text: string): string {
  const [line = ''] = lineOf('description').exec(findFrontMatter(text)?.lines ?? '') ?? [];
  const rest = line.slice('description:'.length).trim();
  return cutText(rest.replace(/^["'>|-]+\s*/, ''), 1024);
}

export interface SkillCopy {
  name: string;
  /** The version before could not be switched off. */
  oldStillOn?: true;
}

/**
 * Saves an edited SKILL.md. The engine never overwrites one: the edit becomes a skill of its own,
 * and the old one is switched off once the new one is there.
 */
export async function copySkillAsNewVersion(
  client: ApiClient,
  botId: string,
  skill: SkillEntry,
  editedText: string,
  ownNames: readonly string[],
): Promise<ApiResult<SkillCopy>> {
  const name = nextSkillVersionName(skill.name, ownNames);
  // A name that the user chose freely goes on in its versions.
  if (!SKILL_NAME_RE.test(name) && SKILL_NAME_RE.test(skill.name)) {
    return failureResult(400, { error: 'bad name' });
  }
  const text = renameSkillFrontMatter(editedText, name);
  if (new TextEncoder().encode(text).length > mostBytes) {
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
