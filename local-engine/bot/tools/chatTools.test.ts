/*
 * Runs a real engine over its HTTP interface and checks how a bot renames, archives, restores and
 * searches chats, and how it removes routines and webhooks. Each test starts with a fresh engine
 * and a fresh scripted model. Until a test calls connectModel, the engine's practice bot answers
 * from the wording of the message; after that, the queued replies decide which tools are called.
 * What the tools gave back is read from the requests that the model has recorded. Cards with Undo
 * are looked up in the main chat, even when the change was asked for elsewhere.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type Reply, TestModel, toolCall } from '../../integrations/models/testModel';
import { TestEngine } from '../../testEngine';
import { parseTitle } from '../turn/threadTitle';

interface Listed {
  threadId: string;
  title: string;
}

/**
 * These are replaced before each test. Exact lists such as "Garden, Main" hold only because no
 * chat or recorded request is left from the test before.
 */
let tolva: TestEngine;
let model: TestModel;
let bot: { id: string; threadId: string };
beforeEach(async () => {
  // The two can start side by side because neither needs the other until connectModel joins them.
  [tolva, model] = await Promise.all([TestEngine.start(), TestModel.start()]);
  // This has to wait for the running engine. The threadId of this bot is its main chat, where the
  // tests look for cards and send their undo requests.
  bot = await tolva.mainBot();
});
afterEach(() => Promise.all([tolva.remove(), model.stop()]));

/**
 * Opens a chat of the main bot. Without a title the chat is open to automatic naming, which the
 * test of short titles depends on.
 */
async function openChat(title?: string): Promise<string> {
  const path = `/api/bots/${bot.id}/tasks`;
  const { body } = await tolva.call<{ task: Listed }>('POST', path, { title });
  return body.task.threadId;
}
/**
 * Waits for the end of the turn before it reads, so a caller can check the effects of the message
 * right afterwards. Cards and other kinds of messages are skipped; the result is undefined if the
 * chat has no text at all.
 */
async function sendAndReadAnswer(threadId: string, text: string): Promise<string | undefined> {
  await tolva.send(text, { threadId });
  return (await tolva.waitUntilIdle(threadId)).findLast(({ kind }) => kind === 'text')?.text;
}
/**
 * Sorts the titles, so that expectations do not depend on the order in which the engine lists
 * chats. The main chat counts among the open ones, hence the "Main" in the expected lists.
 */
async function titles(state = 'open'): Promise<string[]> {
  const path = `/api/bots/${bot.id}/threads?state=${state}`;
  const { threads } = (await tolva.call<{ threads: Listed[] }>('GET', path)).body;
  return threads.map(({ title }) => title).sort();
}
/**
 * Takes back the change on the latest card of the main chat. The response is returned unchecked,
 * so that tests can look at its status.
 */
const undoLast = async () => {
  const requestId = (await tolva.messages()).findLast(({ card }) => card)?.card?.requestId;
  return tolva.call('POST', `/api/threads/${bot.threadId}/undo`, { requestId });
};
/**
 * Builds a reply that calls one tool and says nothing. Spread it into an object with a text to get
 * both in one reply.
 */
const call = (name: string, input: object): Reply => ({
  calls: [toolCall(name, input)],
});

// The rows cover quotes with a final full stop, a label with bold marks and a second paragraph,
// and a whole sentence in place of a title. The last gives an empty string.
test.each([
  ['"Tax return."', 'Tax return'],
  ['Title: **Ужин на двоих**\n\nThat fits.', 'Ужин на двоих'],
  ['This conversation is about a person who wants to know of taxes', ''],
])('takes from the answer %j the title “%s”', (answer, title) => {
  expect(parseTitle(answer)).toBe(title);
});

test('a new chat gets a short title after its first exchange, and a given title is kept', async () => {
  await tolva.connectModel(model, 'large');
  const question = 'Can you tell me what I still need for the tax return of last year?';
  // The request for a title goes to the same model as the chat itself, so it has to be told apart
  // by how its last message begins.
  const isAboutTitle = (content: unknown) => String(content).startsWith('Give this conversation');
  // Choosing the reply by content keeps the test independent of the order in which the answer and
  // the title are requested.
  model.createReply = ({ messages }) =>
    isAboutTitle(messages.at(-1)?.content) ? { text: '"Tax return"' } : { text: 'Receipts.' };
  await sendAndReadAnswer(await openChat(), question);
  // The chat can be idle before its title has arrived, so this polls instead of reading once.
  await expect.poll(() => titles()).toContain('Tax return');
  await sendAndReadAnswer(await openChat('Money'), question);

  // This chat also starts without a title, but the model names it during the first exchange. The
  // second message gives the engine another occasion to ask for a title, which it must not take.
  const busy = await openChat();
  model.replies = [call('tidy_chat', { title: 'Papers' }), { text: 'Done.' }];
  await sendAndReadAnswer(busy, question);
  await sendAndReadAnswer(busy, 'And then?');
  expect(await titles()).toEqual(['Main', 'Money', 'Papers', 'Tax return']);
  // Three chats were used, but one request for a title is expected: "Money" was named when it was
  // opened and "Papers" by the tool.
  const asked = model.requests.filter(({ messages }) => isAboutTitle(messages.at(-1)?.content));
  expect(asked).toHaveLength(1);
});

test('a model archives a chat found by its content, and Undo restores it', async () => {
  // The title does not contain the word "taxes", so the chat can be found only through the message
  // sent to it.
  const taxes = await openChat('Letters');
  // This is sent before the model is connected, so it takes no reply from the queue and leaves no
  // request behind.
  await sendAndReadAnswer(taxes, 'What about my taxes?');
  await openChat('Garden');
  await tolva.connectModel(model, 'large');
  // The first call names no chat and therefore means the main one, which findChat refuses. The
  // model reads that error as a tool result and goes on with the second call.
  model.replies = [
    call('tidy_chat', { title: 'Mine' }),
    call('tidy_chat', { chat: 'taxes', archive: true }),
    { text: 'Done.' },
  ];
  await tolva.ask('Archive the chat about taxes');
  const results = model.requests.at(-1)?.messages.filter(({ role }) => role === 'tool');
  expect(results?.[0]?.content).toMatch(/main chat: it keeps its name/);
  // After the result of the tool, the model also reads the text of the card as a message in
  // brackets, with the title "Letters" filled in.
  expect(model.requests.at(-1)?.messages.slice(-3)).toMatchObject([
    { role: 'tool', content: expect.stringMatching(/^Done\./) },
    { role: 'assistant' },
    { role: 'user', content: '[This is done: Moved the chat “Letters” to the archive.]' },
  ]);
  // Both lists are compared, so a chat that was merely lost from the open ones would not pass.
  expect([await titles(), await titles('archived')]).toEqual([['Garden', 'Main'], ['Letters']]);
  expect((await undoLast()).status).toBe(200);
  expect(await titles()).toEqual(['Garden', 'Letters', 'Main']);
  // Undo leaves the title of the card as it was and tells the outcome in the subtitle. That is why
  // the title has to be worded so that it stays true.
  expect((await tolva.messages()).findLast(({ card }) => card)?.card).toMatchObject({
    title: 'Moved the chat “Letters” to the archive',
    subtitle: 'The chat is in the list again.',
  });
  // Two opposite changes in one answer make two cards. The lower-case "garden" shows that case
  // does not matter when a title is matched.
  model.replies = [
    call('tidy_chat', { chat: 'Garden', archive: true }),
    call('tidy_chat', { chat: 'garden', archive: false }),
    { text: 'It is back.' },
  ];
  await tolva.ask('Archive the garden. No, wait, bring it back');
  expect(await titles()).toEqual(['Garden', 'Letters', 'Main']);
  // Undo applies to the latest card, the one that brought the chat back. So "Garden" returns to
  // the archive, while "Letters" stays open.
  expect((await undoLast()).status).toBe(200);
  expect(await titles('archived')).toEqual(['Garden']);
});

test('the chat that has asked to archive three others reads which of them the user has brought back', async () => {
  for (const title of ['Beans', 'Peas', 'Corn']) await openChat(title);
  // The order to archive comes from a fourth chat, whereas the cards and their Undo are in the
  // main chat. The engine has to carry the news from one to the other.
  const garden = await openChat('Garden');
  await tolva.connectModel(model, 'large');
  const archive = ['Beans', 'Peas', 'Corn'].map((chat) =>
    toolCall('tidy_chat', { chat, archive: true }),
  );
  // All three calls are in one reply, so a single turn makes three cards.
  model.replies = [{ calls: archive }, { text: 'Done.' }];
  await sendAndReadAnswer(garden, 'Archive all vegetables');
  // The card is found by its title because the latest one belongs to another chat; undoLast would
  // bring back the wrong vegetable.
  const peas = (await tolva.messages()).find(({ card }) => card?.title.includes('Peas'));
  const { requestId } = peas?.card ?? {};
  await tolva.call('POST', `/api/threads/${bot.threadId}/undo`, { requestId });
  expect(await titles()).toContain('Peas');
  model.replies = [{ text: 'Beans and corn.' }];
  await sendAndReadAnswer(garden, 'Which ones are archived?');
  // The news travels with the next question, in the last message of the request.
  const news = String(model.requests.at(-1)?.messages.at(-1)?.content);
  // The pattern collects each chat named in the news. Exactly one match proves that "Beans" and
  // "Corn", which are still archived, are not reported.
  expect(news.match(/"chat":"\w+"/g)).toEqual(['"chat":"Peas"']);
  expect(news).toContain('The user has undone this.');
});

test('an archived chat is found by its content only in order to restore it', async () => {
  await sendAndReadAnswer(await openChat('Letters'), 'What about my taxes?');
  await sendAndReadAnswer(bot.threadId, 'Archive the chat about taxes');
  expect(await titles('archived')).toEqual(['Letters']);
  // The same sentence now finds nothing: the chat has left the open ones, and an order to archive
  // does not look into the archive.
  expect(await sendAndReadAnswer(bot.threadId, 'Archive the chat about taxes')).toMatch(
    /anything like that/,
  );
  // An order to restore searches the archive, including what was said there, so the word "taxes"
  // leads to "Letters" again.
  expect(await sendAndReadAnswer(bot.threadId, 'Bring back the chat about taxes')).toMatch(
    /Letters\*\* is back/,
  );
});

test('session search returns a message exactly as it was written', async () => {
  await tolva.connectModel(model, 'large');
  // The signs and tags would come back changed if the search escaped the text, removed markup or
  // cut the message.
  const words = 'if (tea < 2 && milk) <b>stir</b>';
  // The first reply answers the message itself. The other two belong to the question after it: the
  // search, then the closing words.
  model.replies = [
    { text: 'Noted.' },
    call('session_search', { words: 'milk' }),
    { text: 'Here.' },
  ];
  await tolva.ask(words);
  await tolva.ask('Find it');
  const result = model.requests.at(-1)?.messages.findLast(({ role }) => role === 'tool');
  expect(result?.content).toContain(words);
});

test('the skills of a bot do not hide earlier messages from its session search', async () => {
  await sendAndReadAnswer(await openChat('Harvest'), 'The pumpkins are in the barn');
  // The skill contains both words of the search, while the message has only "barn" and gets
  // "harvest" from the title of its chat. The weaker match must still be shown.
  const text = '---\nname: farm\ndescription: The farm\n---\n\nThe harvest goes into the barn';
  await tolva.call('POST', `/api/bots/${bot.id}/skills`, { name: 'farm', text });
  await tolva.connectModel(model, 'large');
  model.replies = [call('session_search', { words: 'harvest barn' }), { text: 'There.' }];
  await tolva.ask('Where are they?');
  const result = model.requests.at(-1)?.messages.findLast(({ role }) => role === 'tool');
  expect(result?.content).toContain('The pumpkins are in the barn');
});

test('session search finds earlier messages, but not the current question', async () => {
  await sendAndReadAnswer(await openChat('Kitchen'), 'The green tea stands in the tin');
  await tolva.connectModel(model, 'large');
  const nora = (await tolva.call('POST', '/api/bots', { name: 'Nora' })).body;
  const { modelSelection } = (await tolva.call('GET', `/api/bots/${bot.id}`)).body;
  // Nora gets the same model as the main bot, so the requests of both are recorded in one place
  // and their replies come from one queue.
  await tolva.call('PATCH', `/api/bots/${nora.id}`, { modelSelection });
  const searchCall = call('session_search', { words: 'green tea' });
  /** The result of the latest search. */
  const found = () => {
    // Looks at the last message of each request and keeps those that begin like a list of hits, a
    // dash followed by four digits. With one hit per line, splitting gives one entry for each
    // message found.
    const lastMessages = model.requests.map(({ messages }) => messages.at(-1));
    const results = lastMessages.filter((last) => /^- \d{4}/.test(String(last?.content)));
    return String(results.at(-1)?.content).split('\n');
  };
  const quotedMessage = expect.stringContaining('The green tea stands in the tin');

  // Both the question and the words said along with the call contain "green tea". The exact
  // comparison below fails if either of them is listed as a hit.
  model.replies = [{ text: 'I look for the green tea.', ...searchCall }, { text: 'In the tin.' }];
  await sendAndReadAnswer(await openChat(), 'Where is my green tea?');
  expect(found()).toEqual([quotedMessage]);
  // The word "umbrella" occurs nowhere but in the question itself, so a search that counted the
  // question would not come back empty.
  model.replies = [call('session_search', { words: 'umbrella' }), { text: 'Nowhere.' }];
  await sendAndReadAnswer(await openChat(), 'Umbrella');
  expect(JSON.stringify(model.requests)).toContain('Nothing was found.');

  const task = { bot: 'Nora', title: 'The green tea', task: 'Where is the green tea?' };
  // The queue serves two bots in turn: the main bot hands over the task, Nora searches and
  // answers, and then the main bot closes.
  model.replies = [
    call('coordinate_bots', task),
    searchCall,
    { text: 'In the tin.' },
    { text: 'There.' },
  ];
  await tolva.ask('Let Nora find out where the green tea is');
  // Other hits are allowed here, because the chat of the earlier question is no longer the current
  // one and speaks of green tea too.
  expect(found()).toContainEqual(quotedMessage);
  // Neither the order of the user nor the task passed on to Nora may appear, although both contain
  // the words.
  expect(found()).not.toContainEqual(expect.stringMatching(/Let Nora|Where is the green/));
});

test('the practice bot renames and archives a chat, and a new message there restores it', async () => {
  const chat = await openChat('New thread');
  expect(await sendAndReadAnswer(chat, 'Call this chat “Taxes”.')).toMatch(
    /now called \*\*Taxes\*\*/,
  );
  expect(await titles()).toEqual(['Main', 'Taxes']);
  // The order to archive is in Russian and names no chat, so it means the one in which it is
  // written.
  expect(await sendAndReadAnswer(chat, 'Отправь в архив этот чат')).toMatch(/Taxes/);
  expect(await titles('archived')).toEqual(['Taxes']);
  // A message without any order is enough to bring an archived chat back.
  await sendAndReadAnswer(chat, 'Thanks');
  expect(await titles()).toEqual(['Main', 'Taxes']);
  // Each round starts and ends with "Taxes" among the open chats, so the pairs do not depend on
  // each other.
  for (const [away, back] of [
    ['Archive the chat about taxes', 'Bring back the chat about taxes'],
    ['Put the chat about taxes away, please.', 'Bring the chat Taxes back'],
    ['Archive the chat about taxes', 'restore the chat about taxes from the archive'],
  ] as const) {
    await sendAndReadAnswer(bot.threadId, away);
    expect(await titles('archived')).toEqual(['Taxes']);
    expect(await sendAndReadAnswer(bot.threadId, back)).toMatch(/Taxes\*\* is back/);
  }
  expect(await titles()).toEqual(['Main', 'Taxes']);
  // Here "from the archive" is part of the new name. It must not be read as an order to restore,
  // as it is in the last pair above.
  expect(await sendAndReadAnswer(chat, 'Call this chat Letters from the archive')).toMatch(
    /from the archive\*\*/,
  );
  // In the main chat "this chat" is the main chat itself, which cannot be renamed.
  expect(await sendAndReadAnswer(bot.threadId, 'Call this chat Taxes')).toMatch(/main chat/);
});

test('refuses to archive a chat by a name that several chats have', async () => {
  // The two chats are opened one after the other, and only the id of the first is kept.
  const [first] = [await openChat('Letters'), await openChat('Letters')];
  expect(await sendAndReadAnswer(bot.threadId, 'Archive the chat Letters')).toMatch(
    /^Several chats are called/,
  );
  // Said inside the chat, the order needs no name, so the second "Letters" does not get in the way
  // and stays open.
  await sendAndReadAnswer(first, 'Archive this chat');
  expect(await titles()).toEqual(['Letters', 'Main']);
});

test('a bot renames its own chat, but refers to the other bot for chats and routines of that bot', async () => {
  const nora = (await tolva.call('POST', '/api/bots', { name: 'Nora' })).body;
  const task = { title: 'Taxes' };
  // This chat belongs to Nora. The main bot has none that fits "taxes", which is what makes it
  // look among the other bots.
  const { body } = await tolva.call<{ task: Listed }>('POST', `/api/bots/${nora.id}/tasks`, task);
  const routine = {
    name: 'Morning news',
    prompt: 'News',
    schedule: { type: 'daily', time: '09:00' },
  };
  await tolva.call('POST', '/api/routines', { ...routine, botId: nora.id });
  await openChat('Garden');
  expect(await sendAndReadAnswer(bot.threadId, 'Rename the chat Garden to Balcony')).toMatch(
    /^\*\*Garden\*\* is now called \*\*Balcony/,
  );
  expect(await titles()).toEqual(['Balcony', 'Main']);
  // Each row pairs a command to the main bot with the item of Nora that the answer has to name,
  // for chats as well as routines.
  for (const [command, name] of [
    ['Archive the chat about taxes', 'Taxes'],
    ['Rename the chat Taxes to Papers', 'Taxes'],
    ['Delete the routine about the news', 'Morning news'],
    ['Move the morning news to 10', 'Morning news'],
  ]) {
    // A string given to toMatch is searched for literally, so the asterisks need no escaping.
    expect(await sendAndReadAnswer(bot.threadId, command ?? '')).toMatch(
      `**${name}** belongs to **Nora**`,
    );
  }
  const { threadId } = body.task;
  // The message goes to Nora's own route, so that she archives her chat herself. The question
  // after it then has to find the owner of an archived chat.
  const request = { text: 'Archive this chat', threadId, sendId: 'a' };
  await tolva.call('POST', `/api/bots/${nora.id}/messages`, request);
  await tolva.waitUntilIdle(threadId);
  expect(await sendAndReadAnswer(bot.threadId, 'Bring back the chat about taxes')).toMatch(
    /ask Nora/,
  );

  await tolva.connectModel(model, 'large');
  const change = { name: 'Morning news', schedule: '0 10 * * *' };
  model.replies = [
    call('tidy_chat', { chat: 'Taxes', archive: false }),
    call('trigger', change),
    { text: 'Ask Nora.' },
  ];
  await tolva.ask('Bring it back');
  const results = model.requests.at(-1)?.messages.filter(({ role }) => role === 'tool');
  // The model is told the same as the user, once for each call and in the order of the calls.
  expect(results?.map(({ content }) => content)).toEqual([
    expect.stringContaining('"Taxes" belongs to the bot "Nora"'),
    expect.stringContaining('"Morning news" belongs to the bot "Nora"'),
  ]);
});

test('deleting a routine or a webhook needs approval, or happens at once with Undo', async () => {
  const routine = {
    name: 'Morning news',
    prompt: 'News',
    schedule: { type: 'daily', time: '09:00' },
  };
  await tolva.call('POST', '/api/routines', { ...routine, botId: bot.id });
  const hook = { name: 'Orders', prompt: 'Look', botId: bot.id, enabled: true };
  type Made = { webhook: { id: string }; credential: { secret: string } };
  const { webhook, credential } = (await tolva.call<Made>('POST', '/api/webhooks', hook)).body;
  // Calls the webhook as an outside service would and returns just the status: 202 while it
  // exists, 401 once it is removed.
  const wake = async () => {
    const headers = { authorization: `Bearer ${credential.secret}` };
    return (await tolva.call('POST', `/hooks/${webhook.id}`, { type: 'order' }, headers)).status;
  };
  const count = async (what: 'routines' | 'webhooks') =>
    (await tolva.call<Record<string, object[]>>('GET', `/api/${what}`)).body[what]?.length;

  await tolva.connectModel(model, 'large');
  model.replies = [call('remove_automation', { name: 'morning' }), { text: 'It is gone.' }];
  const { card } = await tolva.ask('I want no more news');
  // The turn is waiting for an answer to the card, so the routine must still be there.
  expect([card?.title, await count('routines')]).toEqual(['Remove “Morning news”', 1]);
  const answer = { requestId: card?.requestId, behavior: 'allow' };
  await tolva.call('POST', `/api/threads/${bot.threadId}/respond`, answer);
  // The second reply of the model is used only after the approval, when the tool has finished.
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('It is gone.');
  expect(await count('routines')).toBe(0);

  // From here on removals need no approval, and the practice bot answers instead of the scripted
  // model.
  await tolva.call('PATCH', `/api/bots/${bot.id}`, {
    approvalMode: 'full',
    modelSelection: { instanceId: 'practice', model: 'practice-1' },
  });
  const more = { ...routine, name: 'Check late deliveries', botId: bot.id };
  await tolva.call('POST', '/api/routines', more);
  const unclear = await tolva.ask('Delete the routine about the opera');
  // When nothing fits, the answer names what could have been meant, routines and webhooks alike.
  expect(unclear.text).toMatch(/\*\*Check late deliveries\*\*, \*\*Orders\*\*/);
  // "late delivery" has to find "Check late deliveries", so the match must tolerate another form
  // of a word.
  await tolva.ask('Delete the routine about the late delivery');
  expect(await count('routines')).toBe(0);
  expect((await tolva.ask('Remove the webhook Orders')).card?.autoApplied).toBe(true);
  expect([await count('webhooks'), await wake()]).toEqual([0, 401]);
  await undoLast();
  // The old address and secret work again after Undo, so the webhook itself was restored and not
  // replaced by a new one.
  expect([await count('webhooks'), await wake()]).toEqual([1, 202]);
  const { subtitle } = (await tolva.messages()).findLast(({ card }) => card)?.card ?? {};
  expect(subtitle).toBe('It has been restored.');
});

// Each row gives the kind of change, the input for the tool and what the model has to read
// afterwards.
test.each([
  ['change', { name: 'Morning news', prompt: 'Only good news' }, /had been deleted by then/],
  ['remove', { name: 'Morning news' }, /had already been removed/],
])(
  'a yes to %s a routine that is gone closes the card and says so',
  async (what, input, result) => {
    const schedule = { type: 'daily', time: '09:00' };
    const routine = { name: 'Morning news', prompt: 'News', schedule, botId: bot.id };
    const { body } = await tolva.call<{ routine: { id: string } }>(
      'POST',
      '/api/routines',
      routine,
    );
    await tolva.connectModel(model, 'large');
    const tool = what === 'change' ? 'trigger' : 'remove_automation';
    model.replies = [call(tool, input), { text: 'I see.' }];
    const { card, id } = await tolva.ask('Please do it');
    // The routine disappears while the card is still open, so the approval on the next lines meets
    // nothing to change.
    await tolva.call('DELETE', `/api/routines/${body.routine.id}`);
    const answer = { requestId: card?.requestId, behavior: 'allow' };
    await tolva.call('POST', `/api/threads/${bot.threadId}/respond`, answer);
    // The card is looked up by the id of its message, because the closing words of the model come
    // after it.
    const closed = (await tolva.waitUntilIdle()).find((one) => one.id === id)?.card;
    // The card counts as answered although nothing was changed; otherwise it would stay open for a
    // routine that cannot come back.
    expect(closed?.answered).toBe('Allow');
    expect(closed?.subtitle).toMatch(/This automation no longer exists, so nothing was changed\.$/);
    expect(model.requests.at(-1)?.messages.at(-1)?.content).toMatch(result);
  },
);

test('a chat with impossible times is listed and found, and its bot answers in it', async () => {
  const threadId = await openChat('Letters');
  await sendAndReadAnswer(threadId, 'The vinegar is from Ida');
  const { db } = tolva.engine;
  // Read as milliseconds, 1.7e18 is far above 8.64e15, the largest time a Date can hold.
  // Formatting such a date with toISOString throws, which would break a list or a search that does
  // not expect it.
  db.run('UPDATE threads SET updatedAt = 1.7e18, createdAt = 1.7e18 WHERE id = ?', threadId);
  // The time of a message is stored twice, in a column and inside its JSON record, so both are
  // changed.
  db.run(
    "UPDATE messages SET at = 1.7e18, record = json_set(record, '$.at', 1.7e18) WHERE threadId = ?",
    threadId,
  );
  expect(await titles()).toEqual(['Letters', 'Main']);
  await tolva.connectModel(model, 'large');
  // The first reply is for the chat with the impossible times, the second for the question in the
  // main chat, which searches for its message.
  model.replies = [{ text: 'From Ida.' }, call('session_search', { words: 'vinegar' })];
  expect(await sendAndReadAnswer(threadId, 'From whom?')).toBe('From Ida.');
  await tolva.ask('Where is it from?');
  const result = model.requests.at(-1)?.messages.findLast(({ role }) => role === 'tool');
  expect(result?.content).toContain('The vinegar is from Ida');
});
