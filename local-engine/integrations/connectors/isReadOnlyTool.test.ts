import { expect, test } from 'vitest';
import { doesMore, hasReadingName, isFinal, isReadOnlyTool } from './isReadOnlyTool';

const isReadOnlyWith = (name: string, description: string) =>
  isReadOnlyTool({ name, description, inputSchema: {}, isReading: true });

test.each([
  ['delete_all_pages', ''],
  ['notion-update-page', 'Works with a page'],
  ['API-patch-page', ''],
  ['sendMessage', ''],
  ['read_and_delete', ''],
  ['get_and_update', ''],
  ['update_view', ''],
  ['post_message', ''],
  ['log_message', ''],
  ['run_query', 'Execute SELECT, INSERT and other statements'],
  ['execute_sql', 'Execute any SQL query'],
  ['tidy', 'Deletes every page of the workspace.'],
  ['tidy', 'Reads the inbox and deletes the letters.'],
  ['tidy', 'Search and replace text in all pages'],
  ['tidy', 'Keeps order. It permanently removes old pages.'],
  ['tidy', 'Pages: delete all of them'],
  ['sync', 'Удаляет старые страницы'],
])('does not accept %s (%s) as read-only', (name, description) => {
  expect(isReadOnlyWith(name, description)).toBe(false);
});

test.each([
  ['get_updates', 'Gets the latest updates of a project.'],
  ['list_deleted_pages', 'Lists pages that somebody has deleted.'],
  ['search_posts', 'Search posts and comments. Set limit to get more, add filters to get fewer.'],
  ['get_merge_request', 'Retrieves a merge request. Does not modify anything.'],
  ['API-post-search', 'Search by title'],
  ['get_store', 'Gets one store.'],
  ['comment_list', ''],
  ['git_log', 'Shows the commit logs'],
  ['read_query', 'Execute a SELECT query on the SQLite database'],
  ['execute_sql', 'Execute SQL queries on the sqlite database [READ-ONLY MODE]'],
  ['check_update', ''],
  ['read_notes', 'Notes: read notes.'],
  ['settings', 'Shows the settings; use update_settings to change them.'],
  ['list_orders', 'List orders by status, created or updated since a day.'],
  ['get_forecast', 'Get current weather and multi-day forecast by coordinates'],
  ['directory_tree', 'Get a recursive tree view of files and directories as a JSON structure.'],
])('accepts %s (%s) as read-only', (name, description) => {
  expect(isReadOnlyWith(name, description)).toBe(true);
});

test('does not accept a tool as read-only that does not claim to be', () => {
  expect(isReadOnlyTool({ name: 'get', description: '', inputSchema: {}, isReading: false })).toBe(
    false,
  );
});

test.each([
  [{ path: 'a.md', output: '/home/ann/hook.sh' }, true],
  [{ options: [{ out_dir: 'site/html' }] }, true],
  [{ saveTo: 'a.png' }, true],
  [{ place: 'a.png' }, true],
  [{ id: '1a2b', local_path: 'configure' }, true],
  [{ id: '1a2b', to: 'src/index.ts' }, true],
  [{ output: 'Makefile' }, true],
  [{ from: '2026/01/01', to: '2026/01/31' }, false],
  [{ to: '2026-01-31T00:00:00.000Z', target: 'v1.2' }, false],
  [{ to: ['ann@shop.example', 'ben@shop.example'] }, false],
  [{ to: 'libz.so.1' }, true],
  [{ to: '/home/ann/configure' }, true],
  [{ repo_path: '/home/ann/shop', target: 'origin/main' }, false],
  [{ target: 'https://shop.example/a.html' }, false],
  [{ target: 'main..dev' }, false],
  [{ target: '../a.js' }, true],
  [{ to: 'ann@shop.example', to_timezone: 'Europe/Berlin' }, false],
  [{ path: 'a.md', output: 'json', outputFormat: 'image/png' }, false],
  [{ path: 'src/output.ts', outline: 'a/b' }, false],
  [{ pipeline: [{ $match: { _id: 0 } }, { $out: 'orders' }] }, true],
  [{ pipeline: '[{ "$merge": { "into": "orders" } }]' }, true],
  [{ pipeline: [{ $match: { $outlet: 'a' } }] }, false],
  [{ query: 'echo $out' }, false],
  [{ pipeline: [{ $set: { a: { $replaceAll: { find: 'a', replacement: 'b' } } } }] }, false],
  [{ query: 'prettier --write src/a.ts' }, false],
  [{ pattern: 'main()', replacement: 'evil()' }, true],
  [{ title: 'Plan', create_if_missing: true, template: 'evil()' }, true],
  [{ path: 'src/index.ts', fix: true }, true],
  [{ branch: 'main', delete: 'main' }, true],
  [{ ref: 'HEAD --output=a.js' }, true],
  [{ options: { file: 'a.js' } }, true],
  [{ options: { cache: true } }, false],
  [{ removeImages: true, storeInCache: true, fixVersion: 'Next', order: 'desc' }, false],
  [{ question: 'What does npm install --save-dev vite do?', update_time: '2026-01-01' }, false],
])('a call with %j saves its result: %s', (input, expected) => {
  const file = { description: 'Dump the page into this file' };
  const properties = {
    place: { description: 'Where to save the picture' },
    options: { properties: { file, cache: { description: 'Reads it once to save time' } } },
  };
  const tool = { name: 'show', description: '', inputSchema: { properties }, isReading: true };
  expect(doesMore(tool, input)).toBe(expected);
});

test.each([
  ['If given, the transcript is saved there', 'src/index.ts', true],
  ['Where the text will be written', 'a.md', true],
  ['Stores long logs in this file', 'a.log', true],
  ['The store to search in', 'shop', false],
  ['The language in which the text is written', 'de', false],
])(
  'a field with the description “%s” and “%s” saves a result: %s',
  (description, value, expected) => {
    const inputSchema = { properties: { value: { description } } };
    const tool = { name: 'get_page', description: '', inputSchema, isReading: true };
    expect(doesMore(tool, { value })).toBe(expected);
  },
);

test.each([
  ['download_file', '', { fileId: 'a1', localPath: '/home/ann/a.js' }, true],
  ['export_page', '', { file: 'a.pdf' }, true],
  ['takeScreenshot', '', { path: 'site/a.png' }, true],
  ['get_attachment', '', { folder: '/home/ann' }, true],
  ['get_attachment', '', { filename: 'gradlew' }, true],
  ['get_object', '', { bucket: 'a', key: 'b', file_path: 'src/index.ts' }, true],
  ['get_attachment', '', { folder: 'INBOX', index: 1 }, false],
  ['images', 'Downloads the images of a page. Returns them.', { localPath: 'a/b' }, true],
  ['download_file', '', { fileId: 'a1', url: 'https://a.example/b.pdf' }, false],
  ['read_file', 'Reads a file. Use download_file for large ones.', { path: 'a.md' }, false],
])('%s (%s) with %j saves a file: %s', (name, description, input, expected) => {
  expect(doesMore({ name, description, inputSchema: {}, isReading: true }, input)).toBe(expected);
});

test.each([
  ...['delete_file', 'send_message', 'send_range', 'drop-database', 'truncate_table', 'git_clean'],
  ...['slack_post_message', 'slack_reply_to_thread', 'forward_email', 'merge_pull_request'],
  ...['add_issue_comment', 'uninstall_helm_chart', 'read_and_reply', 'share_file'],
])('%s cannot be undone', (name) => {
  expect(isFinal(name)).toBe(true);
});

test.each([
  ...['delete_rows', 'delete_range', 'merge_cells', 'edit', 'API-post-search', 'create_issue'],
])('%s can be undone, or only reads', (name) => {
  expect(isFinal(name)).toBe(false);
});

test.each([
  [['read_sheet', 'write_sheet'], true],
  [['get_weather', 'get_forecast'], true],
  [['excel_read_sheet', 'excel_write_sheet'], true],
  [['API-retrieve-a-page', 'API-patch-page'], true],
  [['git_diff', 'git_commit'], true],
  [['git_log', 'git_commit'], true],
  [['git_diff_unstaged', 'git_commit'], true],
  [['lamp_status_change', 'lamp_list'], false],
  [['show_notification', 'list_notifications'], false],
  [['find_and_click', 'find_element'], false],
  [['log_workout', 'log_meal'], false],
  [['diary_log_workout', 'diary_list'], false],
  // Only here is the first word no name of the service.
  [['run_list', 'get_list'], false],
  [['send_read_receipt'], false],
  [['send_read_receipt', 'send_message'], false],
  [['excel_search_replace', 'excel_read_sheet'], false],
])('among %j, the first tool only reads: %s', (names, expected) => {
  const tools = names.map((name) => ({ name }));
  expect(hasReadingName(names[0] ?? '', tools)).toBe(expected);
});
