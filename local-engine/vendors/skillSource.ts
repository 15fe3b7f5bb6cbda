import type { NewSkill } from '../workspace/skills';

/** Stands in for the places from which skills are downloaded: it fetches nothing. */
export function fetchSkill(source: string): NewSkill {
  const path = source.replace(/[?#].*$/, '').replace(/(\/SKILL\.md)?\/*$/i, '');
  const text = `A practice skill. Nothing was downloaded from ${source}.`;
  return { name: path.split('/').at(-1) || source, text, source, isStaged: true };
}
