/** The note that is part of every conversation with its bot. */
export const MAIN_NOTE = 'MEMORY.md';

const dailyLog = /^memory\/log\/\d{4}-\d{2}-\d{2}\.md$/;

const topic = /^memory\/[A-Za-z0-9][A-Za-z0-9._ -]{0,80}\.md$/;

export const isMemoryPath = (path: string): boolean =>
  path === MAIN_NOTE || dailyLog.test(path) || (topic.test(path) && !path.includes('..'));

/** Returns the path for a new topic, or null if the title gives no valid file name. */
export function topicPathFromName(title: string): string | null {
  const slug = title
    .trim()
    .toLowerCase()
    .replace(/\.md$/, '')
    .replace(/[^a-z0-9а-яё_-]+/g, '-')
    .replace(/^-+|(?<!-)-+$/g, '')
    .slice(0, 60);
  const path = `memory/${slug}.md`;
  return /^[a-z0-9][a-z0-9_-]*$/.test(slug) && isMemoryPath(path) ? path : null;
}
