/*
 * Tests the key search and the text check on small source trees, written to a new temporary folder
 * for each test. The first test calls the search directly; the second runs the check script as a
 * separate process and reads its output and exit code.
 */
import { spawnSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { findFirstScreenKeys } from './firstScreenTexts.ts';

let src: string;
const write = (files: Record<string, string>) => {
  for (const [file, text] of Object.entries(files)) {
    mkdirSync(dirname(join(src, file)), { recursive: true });
    writeFileSync(join(src, file), text);
  }
};

beforeEach(() => {
  src = mkdtempSync(join(tmpdir(), 'tolva-texts-'));
});
afterEach(() => rmSync(src, { recursive: true }));

it('the first screen gets only the texts of the modules that it loads', () => {
  // `Used` leads through the index to `Used.tsx` alone. `Unused.tsx` is not requested, `later.ts`
  // is imported dynamically and `types.ts` only for a type, so their texts must be missing.
  write({
    'main.tsx': `import { Used } from './area'; import type { T } from './types';
      const Later = lazy(() => import('./later')); t(\`kind.\${x}\`); <Used label="Свойство" />;`,
    'area/index.ts': `export { Used } from './Used'; export { Unused } from './Unused';`,
    'area/Used.tsx': `export const Used = () => t(isOn ? 'Да' : 'Нет');`,
    'area/Unused.tsx': `t('Не нужно')`,
    'later.ts': `t('Позже')`,
    'types.ts': `t('Тип')`,
  });
  // The four expected keys come first, and the result keeps this order. `kind.a` matches the
  // prefix `kind.`, but `other.a` matches nothing.
  const keys = ['Да', 'Нет', 'Свойство', 'kind.a', 'other.a', 'Не нужно', 'Позже', 'Тип'];
  expect([...findFirstScreenKeys([join(src, 'main.tsx')], keys)]).toEqual(keys.slice(0, 4));
});

it('reports texts without a translation, faulty translations and unused ones', () => {
  // The four missing lines reach `t` in different ways: through an object, a list of tabs, a
  // function's result and a condition.
  write({
    'i18n/replaceable.json': '[]',
    'i18n/catalogue.json': '[["Есть","Here"],["{value0} шт.","{value0} pcs"]]',
    'a/texts.json': '[["Есть","There"],["Имя {a}","Name {b}"],["two","Two"],["Три","Three","Три"]]',
    'b/texts.json': '[["Своё","Own"],["Забыто","Forgotten"],["b.kind.one","One","Один"]]',
    'b/kinds.ts': `export const labelOf = (kind: string) => \`b.kind.\${kind}\`;`,
    'b/View.tsx': `import { useI18n } from '../i18n/I18nProvider';
      const titles = { a: 'Своё', b: 'Нет строки 1', c: 'Имя {a}', d: 'Три' };
      const tabs = [{ id: 'x', label: 'Нет строки 2' }];
      const pick = () => { if (a) return 'Нет строки 3'; return 'Есть'; };
      t('Есть'); t(titles[x]); tabs.map((tab) => t(tab.label)); t(pick());
      t(a ? 'Нет строки 4' : 'Есть'); t('{value0} шт.'); t('{value0} шт.', { value0: 1 });
      t(\`none.\${a}\`);`,
  });
  // The script's path is relative, so the tests must run from the project's root folder.
  const check = spawnSync(process.execPath, ['scripts/checks/texts.mjs', src], {
    encoding: 'utf8',
  });
  const lines = check.stdout.trim().split('\n');
  expect(check.status).toBe(1);
  // The total equals the number of fragments below, so an additional report also fails the test.
  expect(lines.at(-1)).toMatch(/^texts: \d+ keys checked, 11 problems$/);
  for (const found of [
    '"Есть" exists already',
    'different placeholders',
    '["two","Two"]',
    '"Три" repeats',
    'строки 1',
    'строки 2',
    'строки 3',
    'строки 4',
    'needs values for value0',
    '"none."',
    '"Забыто" is never used',
  ]) {
    expect(lines.filter((line) => line.includes(found))).toHaveLength(1);
  }
});
