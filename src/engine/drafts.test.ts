// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest';

/** The tab storage of each open tab. Only one tab is in front. */
let tabs: Record<string, Record<string, string>> = {};
let front = '';

/** Opens a tab, or reloads it. */
async function openTab(name: string) {
  // Saves the tab in front before `tabs[name]` is read, so opening the same name again gives it
  // back its own storage, as a reload does. localStorage stays in place, because tabs share it.
  tabs[front] = { ...sessionStorage };
  front = name;
  sessionStorage.clear();
  for (const [key, value] of Object.entries(tabs[name] ?? {})) sessionStorage.setItem(key, value);
  // Each opened tab gets its own modules, without the drafts that another one holds in memory.
  vi.resetModules();
  const { createTextDrafts } = await import('./drafts');
  const drafts = createTextDrafts('draft.', 'send.');
  return {
    type: (text: string) => drafts.set('chat', text),
    read: () => drafts.get('chat'),
    getSendId: (text: string) => drafts.getSendId('chat', text),
    confirm: (sendId: string) => drafts.confirmSent('chat', sendId),
    send() {
      drafts.confirmSent('chat', drafts.getSendId('chat', drafts.get('chat').trim()));
    },
  };
}

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
  tabs = {};
});

it.each<[string, string, () => Promise<void>]>([
  ['as it was', '', async () => (await openTab('other')).send()],
  [
    'after it was continued there',
    '',
    async () => {
      const other = await openTab('other');
      other.type(`${other.read()} and the tent`);
      other.send();
    },
  ],
  [
    'and something was typed here since',
    'The plan, and more',
    async () => {
      // Reading copies the draft into the storage of this tab, which later sends that older text
      // while the first tab has moved on.
      (await openTab('other')).read();
      (await openTab('first')).type('The plan, and more');
      (await openTab('other')).send();
    },
  ],
  [
    'that was typed there independently',
    'The plan',
    async () => {
      const other = await openTab('other');
      // Nothing was read here and an emptied field leaves no edits behind, so the words typed next
      // carry an edit of this page alone.
      other.type('');
      other.type('The plan');
      other.send();
    },
  ],
  [
    'and others after it',
    '',
    async () => {
      (await openTab('other')).send();
      // These later messages use the same key and must not hide that the first draft was sent.
      for (const text of ['Thanks', 'Bye']) {
        const third = await openTab('third');
        third.type(text);
        third.send();
      }
    },
  ],
])('another tab has sent the draft %s: %j stays', async (_, left, act) => {
  (await openTab('first')).type('The plan');
  await act();
  expect((await openTab('first')).read()).toBe(left);
});

it('a copy of a half typed text is gone when its author has sent the whole', async () => {
  (await openTab('first')).type('The pl');
  // From here the other tab has its own copy, which is read before the one on the device.
  expect((await openTab('other')).read()).toBe('The pl');
  const first = await openTab('first');
  first.type('The plan');
  first.send();
  expect((await openTab('other')).read()).toBe('');
});

it('keeps the id of a message until it has arrived, and then removes only its text', async () => {
  const page = await openTab('first');
  page.type('The plan');
  const sendId = page.getSendId('The plan');
  const reloaded = await openTab('first');
  expect(reloaded.getSendId('The plan')).toBe(sendId);
  reloaded.type('The plan Who comes?');
  reloaded.confirm('another message');
  expect(reloaded.read()).toBe('The plan Who comes?');
  reloaded.confirm(sendId);
  // What follows the sent text is " Who comes?". It begins with a space, so the sent words are
  // whole and are cut off.
  expect(reloaded.read()).toBe('Who comes?');
  // The response may follow the event that has already confirmed the message.
  reloaded.type('The plan B');
  reloaded.confirm(sendId);
  // The first confirmation removed the stored message, so its id matches nothing any more.
  // Otherwise "B" would be left.
  expect(reloaded.read()).toBe('The plan B');
  const nextId = reloaded.getSendId('The plan');
  expect(nextId).not.toBe(sendId);
  reloaded.type('The planet');
  reloaded.confirm(nextId);
  // "The plan" is followed by "et" without a space, which makes it another word, so the whole text
  // stays.
  expect(reloaded.read()).toBe('The planet');
});
