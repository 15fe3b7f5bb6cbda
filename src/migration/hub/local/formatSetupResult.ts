/*
 * Turns the import response into a short translated summary, reading list lengths as counts and
 * tolerating absent lists.
 */
import { asList, asNumber, asRecord } from '../../../engine/records/coerce';
import type { translate } from '../../../i18n/translate';

/** Formats the result of importing skills and MCP servers. The engine may omit either part. */
export function formatSetupResult(response: unknown, t: typeof translate): string {
  const { skills, tools } = asRecord(response);
  const counts = (part: unknown) => {
    const { added, present, skipped } = asRecord(part);
    // One added entry and two empty lists give 1, 0 and 0.
    const [value0, value1, value2] = [added, present, skipped].map((list) => asList(list).length);
    return { value0: value0 ?? 0, value1: value1 ?? 0, value2: value2 ?? 0 };
  };
  const skillsText =
    skills &&
    t(
      'Скиллы: добавлено {value0}, уже были {value1}, пропущено {value2}. Файлов оставлено для проверки: {value3}. ',
      { ...counts(skills), value3: asNumber(asRecord(skills).filesLeftOut) },
    );
  const toolsText =
    tools && t('MCP: добавлено {value0}, уже были {value1}, пропущено {value2}.', counts(tools));
  // An omitted part becomes an empty string; trimming removes the space that ends the skills
  // sentence when no MCP sentence follows.
  return `${skillsText || ''}${toolsText || ''}`.trim();
}
