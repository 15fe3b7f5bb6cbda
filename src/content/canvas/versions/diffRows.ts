import { diffLines } from 'diff';

/** A line of a diff, or a gap in place of unchanged lines that are not shown. */
export type DiffRow =
  | { kind: 'add' | 'del' | 'same'; text: string; oldNo?: number; newNo?: number }
  | { kind: 'gap'; hidden: number };

interface Diff {
  rows: DiffRow[];
  added: number;
  removed: number;
}

/**
 * The comparison stops after this time. For two long texts without common lines it would take
 * minutes.
 */
const diffTimeoutMs = 400;

const normalizeLineEndings = (text: string) => text.replaceAll('\r\n', '\n');

function compareLines(oldText: string, newText: string) {
  const [before, after] = [normalizeLineEndings(oldText), normalizeLineEndings(newText)];
  return (
    diffLines(before, after, { timeout: diffTimeoutMs }) ?? [
      { removed: true, added: false, value: before },
      { removed: false, added: true, value: after },
    ]
  );
}

/**
 * Compares two texts by line. `context` is the number of unchanged lines to show around each
 * change.
 */
export function diffRows(oldText: string, newText: string, context = 3): Diff {
  const lines: DiffRow[] = [];
  let [oldNo, newNo, added, removed] = [0, 0, 0, 0];
  for (const part of compareLines(oldText, newText)) {
    for (const text of part.value.replace(/\n$/, '').split('\n')) {
      if (part.added) {
        lines.push({ kind: 'add', text, newNo: ++newNo });
        added++;
      } else if (part.removed) {
        lines.push({ kind: 'del', text, oldNo: ++oldNo });
        removed++;
      } else lines.push({ kind: 'same', text, oldNo: ++oldNo, newNo: ++newNo });
    }
  }

  const isNearChange = (at: number) =>
    lines.slice(Math.max(0, at - context), at + context + 1).some(({ kind }) => kind !== 'same');
  const rows: DiffRow[] = [];
  lines.forEach((line, at) => {
    const last = rows.at(-1);
    if (isNearChange(at)) rows.push(line);
    else if (last?.kind === 'gap') last.hidden++;
    else rows.push({ kind: 'gap', hidden: 1 });
  });
  return { rows, added, removed };
}
