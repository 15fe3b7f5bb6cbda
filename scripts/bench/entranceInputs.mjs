/*
 * Lists inputs that strain the engine, from long messages to a whole backup. `measureEntrances`
 * goes through `entrances` in order with one account and one engine, and times how long another
 * person waits while an entry's `send` runs. Entries put what the outside services should answer
 * into `account.services` before they ask a bot, because `ask` returns only when the bot is done.
 * The order matters: some entries use the chat, the browser or the backup that earlier ones left
 * behind. With `isRefused`, `account.send` throws unless the engine refuses the request.
 */
import { setTimeout as wait } from 'node:timers/promises';
import sharp from 'sharp';
import { runnerImport } from 'vite';

const KB = 1024;
const MB = 1024 * KB;
/**
 * `create` gets the index alone, so `list(100_000, createMessage)` leaves `more` undefined, and
 * spreading that adds nothing.
 */
const list = (length, create) => Array.from({ length }, (_, index) => create(index));
/**
 * Numbers the words in base 36, so that none repeats: index 0 gives `0word` and index 36 gives
 * `10word`. Ten thousand words come to 78,667 characters with their spaces.
 */
const words = (count) => list(count, (index) => `${index.toString(36)}word`).join(' ');

const importTeam = (account, team) => account.send('POST', '/api/teams/import', team);
/**
 * `more` can add fields to a bot or replace its name and key. The routines of a team file refer to
 * a bot by its key, such as `bot0`.
 */
const createBots = (count, more = () => ({})) =>
  list(count, (index) => ({ name: `Bot ${index}`, key: `bot${index}`, ...more(index) }));

/**
 * `action` is the last part of the path, so the same document can be imported or only previewed.
 */
async function importAgents(account, agents, action = 'import') {
  const document = {
    format: 'tolva.migration/v1',
    schema_version: 1,
    migration_id: 'one',
    source: { platform: 'claude_duet' },
    agents,
  };
  await account.send('POST', `/api/tolva-migration/${action}`, { document });
}
/**
 * The ids and the name stay the same in each import unless `content` replaces them.
 * `findImportedChat` relies on the name `One`.
 */
const importAgent = (account, content, action) =>
  importAgents(account, [{ source_agent_id: 'one', key: 'one', name: 'One', ...content }], action);
const importChat = (account, messages, action) =>
  importAgent(
    account,
    { archive_threads: [{ source_thread_id: 'chat', title: 'Chat', messages }] },
    action,
  );
/** Returns the id of the chat that was imported last. */
async function findImportedChat(account) {
  // Counts on later bots coming later in the list, and on the title `Chat` that `importChat`
  // gives. The entries that export and share the chat therefore have to follow the import of
  // 100,000 messages, before another import can change which bot is the last `One`.
  const { bots } = await account.send('GET', '/api/bots?messages=1');
  const { id } = bots.findLast(({ name }) => name === 'One');
  const { threads } = await account.send('GET', `/api/bots/${id}/threads?q=Chat`);
  return threads[0].threadId;
}

/**
 * Roles alternate and times are one millisecond apart: index 1 gives `m1`, an assistant's message
 * at 1,700,000,000,001.
 */
const createMessage = (index, more) => ({
  dedup: { source_message_id: `m${index}` },
  role: index % 2 === 0 ? 'user' : 'assistant',
  at: 1_700_000_000_000 + index,
  text: `Message ${index}`,
  ...more,
});

/** Lets the bot call the first tool whose name matches. */
const callTool = (name, input) => (names) => ({
  calls: [{ name: names.find((one) => name.test(one)), input }],
});

/** Connects an MCP server, lets a bot use its only tool, and switches the server off again. */
async function callService(account, { schema = { type: 'object' }, toolResult = '', input = {} }) {
  // Sets both values each time, so that a huge schema or result from an earlier call does not
  // remain in the shared services.
  Object.assign(account.services, { schema, toolResult });
  // The time makes the name differ from those of earlier servers. The pattern below looks for it
  // inside the tool names, and needs no escaping because it has only letters and digits.
  const name = `service${Date.now()}`;
  const server = { name, type: 'http', url: `${account.services.url}/mcp` };
  await account.send('POST', '/api/mcp/servers', server);
  await account.send('PATCH', `/api/mcp/servers/${name}`, { enabled: true });
  account.services.replies = [callTool(new RegExp(name), input)];
  await account.ask('Read it.');
  // Keeps this tool, whose schema can be huge, out of the entries that follow.
  await account.send('PATCH', `/api/mcp/servers/${name}`, { enabled: false });
}

async function openWebsite(account, page) {
  // The page has to be in place before the question, since the model's reply makes the bot open it
  // while `ask` is waiting.
  account.services.page = `<title>Words</title>${page}`;
  const config = { browserEngine: { egress: { localNetwork: true } } };
  await account.send('PATCH', '/api/config', config);
  const address = `${account.services.url}/page`;
  account.services.replies = [callTool(/^agent_browser_open$/, { address })];
  await account.ask('Read this website.');
}

/**
 * The ways by which people and programs bring something in, each with the input that keeps the
 * engine busy for longest. Requests that only store a few short texts are measured by
 * `everyRoute.mjs`.
 */
export const entrances = [
  {
    name: 'message to a bot',
    input: '1 MB of text',
    send: (account) => account.ask(words(100_000).slice(0, MB - 10 * KB)),
  },
  {
    name: 'messages at the same moment',
    input: '30, to different bots',
    async send(account) {
      // Creates all bots first, one after another, so that only the messages coincide. The entry
      // ends when all 30 have answered.
      const bots = [];
      while (bots.length < 30) bots.push(await account.createBot());
      await Promise.all(bots.map((bot) => account.ask('Hello!', bot)));
    },
  },
  {
    name: 'message that calls a skill',
    input: 'a question of 100 KB',
    send: (account) => account.ask(`/tolva-help ${words(10_000)}`),
  },
  {
    name: 'message with pictures',
    input: '20 pictures of 12,200 × 12,200',
    async send(account) {
      // One colour compresses to a small file, but decoded it has 148,840,000 pixels, which at
      // three bytes each are about 447 MB. The picture is encoded once and uploaded 20 times.
      const create = { width: 12_200, height: 12_200, channels: 3, background: 'red' };
      const picture = await sharp({ create }).png().toBuffer();
      const tags = [];
      while (tags.length < 20) tags.push(await account.upload('a.png', 'image/png', picture));
      await account.ask(`What is this? ${tags.join(' ')}`);
    },
  },
  {
    name: 'message with a text file',
    input: '50 MB',
    async send(account) {
      // `Buffer.alloc` repeats the line of 78,668 bytes until the buffer is full, and cuts off the
      // last repetition.
      const text = Buffer.alloc(50 * MB, `${words(10_000)}\n`);
      await account.ask(`Read this. ${await account.upload('long.txt', 'text/plain', text)}`);
    },
  },
  {
    name: 'table to keep as data',
    input: '30,000 columns of the same name',
    async send(account) {
      const bot = await account.createBot({ instanceId: 'practice', model: 'practice-1' });
      // `row('a')` starts with `| a | a |` and has 120,001 characters. The row of dashes makes the
      // three lines a Markdown table, and the second message goes to the same bot, whose chat
      // holds it.
      const row = (cell) => `|${` ${cell} |`.repeat(30_000)}`;
      await account.ask([row('a'), row('-'), row('1')].join('\n'), bot);
      await account.ask('data', bot);
    },
  },
  {
    name: 'note of a bot',
    input: '256 KB, in lines of one letter',
    async send(account) {
      const { id } = await account.createBot();
      // Two characters, 131,072 times, are exactly 256 KB.
      const note = { path: 'memory/long.md', text: 'a\n'.repeat(128 * KB) };
      await account.send('PUT', `/api/bots/${id}/memory/file`, note);
    },
  },
  {
    name: 'changes to the notes of a bot',
    input: '50 notes of 256 KB, each rewritten',
    async send(account) {
      const bot = await account.createBot();
      const path = `/api/bots/${bot.id}/memory`;
      let expectedHash;
      for (let change = 0; change < 50; change += 1) {
        const lines = list(30_000, (index) => ((index * 7919 + change) % 1e6).toString(36));
        // The first write has no hash, as JSON leaves out undefined fields. Each later one needs
        // the hash that the write before it returned, so they cannot run in parallel.
        const note = { path: 'memory/long.md', text: lines.join('\n'), expectedHash };
        expectedHash = (await account.send('PUT', `${path}/file`, note)).hash;
      }
      await account.send('GET', `${path}/journal`);
      await account.ask('What have you noted?', bot);
    },
  },
  {
    name: 'settings with keys',
    input: '60,000 keys',
    isRefused: true,
    async send(account) {
      // An entry with `isRefused` can send nothing but the refused request, because a successful
      // preparation would make `account.send` throw.
      const keys = list(60_000, (index) => [`KEY_${index}`, 'x']);
      const opencodeGo = { providerKeys: Object.fromEntries(keys) };
      await account.send('PATCH', '/api/config', { opencodeGo });
    },
  },
  {
    name: 'skill of a bot',
    input: '256 KB',
    async send(account) {
      const bot = await account.createBot();
      // Cuts after joining, so that the heading counts towards the 256 KB. The name is what
      // `/long` refers to below.
      const skill = { name: 'long', text: `# Long\n${words(40_000)}`.slice(0, 256 * KB) };
      await account.send('POST', `/api/bots/${bot.id}/skills`, skill);
      await account.ask('/long How?', bot);
    },
  },
  {
    name: 'published page',
    input: '512 KB of HTML',
    async send(account) {
      // Three characters, 174,080 times, make 510 KB, just below the stated size. No tag is
      // closed, so the elements nest.
      const html = '<b>'.repeat(170 * KB);
      const page = { html, title: 'Page', ttl: '24h', brandMode: 'tolva' };
      await account.send('POST', '/api/canvas/share', page);
    },
  },
  {
    name: 'team file with too many bots',
    input: '15,000 bots and as many routines',
    isRefused: true,
    send: (account) =>
      importTeam(account, {
        agents: createBots(15_000),
        routines: list(15_000, (index) => ({ name: 'Daily', prompt: 'Go', agent: `bot${index}` })),
      }),
  },
  {
    name: 'team file with bots',
    input: '380 bots',
    send: (account) => importTeam(account, { agents: createBots(380) }),
  },
  {
    name: 'team file with skills',
    input: '24,000 skills',
    async send(account) {
      const skills = list(24_000, (index) => ({ name: `skill ${index}`, instructions: 'Do it.' }));
      // The only bot lists all 24,000 skills by name, so each name has to be matched with a skill
      // of the file.
      const agents = createBots(1, () => ({ skills: skills.map(({ name }) => name) }));
      await importTeam(account, { agents, skills });
    },
  },
  {
    name: 'team file with notes',
    input: '20,000 notes of one name',
    async send(account) {
      // The folders differ while the file name stays the same, and the number at the end makes
      // each text different.
      const notes = list(20_000, (index) => [`folder${index}/plans.md`, `${words(100)} ${index}`]);
      const seed = { memory: Object.fromEntries(notes) };
      await importTeam(account, { agents: createBots(1, () => ({ seed })) });
    },
  },
  {
    name: 'imported chat with attachments',
    input: '20,000 attachments in one message',
    send(account) {
      const attachments = list(20_000, (index) => ({ source_id: `f${index}`, name: 'a.txt' }));
      return importChat(account, [createMessage(0, { attachments })]);
    },
  },
  {
    name: 'imported chat with messages',
    input: '100,000 messages',
    send: (account) => importChat(account, list(100_000, createMessage)),
  },
  {
    name: 'chat saved as a file',
    input: '100,000 messages',
    async send(account) {
      const threadId = await findImportedChat(account);
      await account.send('GET', `/api/tolva-export/thread/${threadId}?days=all`);
    },
  },
  {
    name: 'chat shared as a room',
    input: '100,000 messages',
    async send(account) {
      const sourceThreadId = await findImportedChat(account);
      await account.send('POST', '/api/collab/chats/share', { sourceThreadId });
    },
  },
  {
    name: 'preview of an imported chat',
    input: '100,000 messages',
    send: (account) => importChat(account, list(100_000, createMessage), 'preview'),
  },
  {
    name: 'imported memory',
    input: '60,000 memory cards',
    send(account) {
      const card = { category: 'preference', enabled: true, source_refs: [] };
      // The number at the end of the body keeps the cards from being equal.
      const cards = list(60_000, (index) => ({
        ...card,
        id: `card${index}`,
        title: `Card ${index}`,
        body: `${words(15)} ${index}`,
      }));
      return importAgent(account, { passport: { generated_at: 0, cards } });
    },
  },
  {
    name: 'imported agents',
    input: '220,000 of one name',
    isRefused: true,
    send: (account) =>
      importAgents(
        account,
        list(220_000, () => ({ name: 'One' })),
      ),
  },
  {
    name: 'imported agent with shortened texts',
    input: '42,000 names of them',
    send: (account) =>
      importAgent(account, { shortened: list(42_000, () => ({ kind: 'files', name: 'a' })) }),
  },
  {
    name: 'imported chats with long texts',
    input: '90 MB in 60 messages',
    send(account) {
      // The 300,000 words are longer than the cut, so each text has the full 1.5 MB. Two chats of
      // 30 messages make 90 MB.
      const text = words(300_000).slice(0, 1.5 * MB);
      const messages = list(30, (index) => createMessage(index, { text }));
      const chats = list(2, (index) => ({ source_thread_id: `long ${index}`, messages }));
      return importAgent(account, { archive_threads: chats });
    },
  },
  {
    name: 'message in a room',
    input: '50,000 characters',
    async send(account) {
      const { room } = await account.send('POST', '/api/rooms', { title: 'Room' });
      const message = { text: words(10_000).slice(0, 50_000), clientMessageId: 'one' };
      await account.send('POST', `/api/rooms/${room.id}/messages`, message);
    },
  },
  {
    name: 'recording to write down',
    input: '10 MB',
    isRefused: true,
    send: (account) => account.send('POST', '/api/tts/transcribe', Buffer.alloc(10 * MB)),
  },
  {
    name: 'webhook',
    input: '256 KB of nested lists',
    async send(account) {
      const { id: botId } = await account.createBot();
      const webhook = { botId, name: 'Shop', prompt: 'Look at it.', enabled: true };
      const { credential } = await account.send('POST', '/api/webhooks', webhook);
      const headers = { authorization: `Bearer ${credential.secret}` };
      // Only the path is kept, because `account.send` puts the engine's own address in front.
      const { pathname } = new URL(credential.url);
      // Each empty list takes two characters and a comma, so the body has 240,010 bytes and stays
      // below 256 KB.
      await account.send('POST', pathname, { rows: list(80_000, () => []) }, headers);
    },
  },
  {
    name: 'answer of a model',
    input: '9 MB in one piece',
    async send(account) {
      account.services.replies = [{ text: words(900_000).slice(0, 9 * MB) }];
      await account.ask('Write a book.');
    },
  },
  {
    name: 'tool call of a model',
    input: '100,000 addresses',
    send: (account) =>
      callService(account, {
        input: { links: list(100_000, (index) => `https://example.org/${index}`) },
      }),
  },
  {
    name: 'search of a model',
    input: '100,000 words',
    async send(account) {
      account.services.replies = [callTool(/^session_search$/, { words: words(100_000) })];
      await account.ask('Where did I write this?');
    },
  },
  {
    name: 'tool calls of a model',
    input: '8,000 in one event',
    async send(account) {
      const call = callTool(/^tidy_chat$/, {});
      // The reply is a function because the tool's name is looked up among the names it receives.
      // The same call is then repeated 8,000 times in one answer.
      account.services.replies = [(names) => ({ calls: list(8000, () => call(names).calls[0]) })];
      await account.ask('Tidy up.');
    },
  },
  {
    name: 'list of models',
    input: '100,000 models',
    async send(account) {
      // `connectModel` adds another server here but leaves `account.model` alone, so later bots
      // keep the first selection. Afterwards the list again holds `large`, the model which that
      // selection names.
      account.services.models = list(100_000, (index) => ({ id: `model-${index}` }));
      await account.connectModel();
      account.services.models = [{ id: 'large' }];
    },
  },
  {
    name: 'tools of a service',
    input: 'a schema with 80,000 required fields',
    send(account) {
      // Each name is both a property and required, while the bot calls the tool with `{}`, so all
      // 80,000 fields are absent.
      const names = list(80_000, (index) => `f${index}`);
      const properties = Object.fromEntries(names.map((name) => [name, {}]));
      return callService(account, { schema: { type: 'object', properties, required: names } });
    },
  },
  {
    name: 'result of a tool',
    input: '9 MB of text',
    send: (account) => callService(account, { toolResult: words(900_000).slice(0, 9 * MB) }),
  },
  {
    name: 'answer of GitHub',
    input: '100 issues with 64 KB of text each',
    async send(account) {
      // Each body has 66,000 characters. JSON puts a backslash before each of its 22,000 quotes,
      // which makes it 88,000.
      account.services.issues = list(100, (index) => ({
        id: index,
        body: 'a "b" '.repeat(11_000),
      }));
      await account.send('POST', '/api/github/sign-in/token', { token: 'token' });
      account.services.replies = [callTool(/^github_read$/, { path: '/issues' })];
      await account.ask('Which issues are open?');
    },
  },
  {
    // Loads the library that controls the browser.
    name: "start of the first bot's browser",
    input: 'a website with one paragraph',
    // Has to stay ahead of the other websites, so that the cost of the start is counted here. The
    // tiny page adds little to it.
    send: (account) => openWebsite(account, '<p>word</p>'),
  },
  {
    name: "website in a bot's browser",
    input: '100,000 paragraphs',
    send: (account) => openWebsite(account, '<p>word</p>'.repeat(100_000)),
  },
  {
    name: "restless website in a bot's browser",
    input: '1,000 new addresses every few milliseconds, for 5 seconds',
    async send(account) {
      const script = `const timer = setInterval(() => {
          for (let i = 0; i < 1000; i += 1) history.pushState(null, '', '?' + i);
        });
        setTimeout(clearInterval, 5000, timer)`;
      const opened = openWebsite(account, `<p>word</p><script>${script}</script>`);
      // Keeps measuring for at least five seconds, as long as the script runs, even if the bot
      // answers sooner.
      await Promise.all([opened, wait(5000)]);
    },
  },
  {
    name: 'mailbox',
    input: '500,000 emails',
    async send(account) {
      const { module } = await runnerImport('local-engine/integrations/mail/testMailServer.ts');
      const server = new module.TestMailServer('password');
      // Set before the start, so that the mailbox is full when the engine first connects.
      server.messageCount = 500_000;
      await server.start();
      const { imap: imapPort, smtp: smtpPort } = server.ports;
      const [imapHost, smtpHost] = ['127.0.0.1', '127.0.0.1'];
      const mailbox = { address: 'ada@example.org', password: 'password' };
      const servers = { imapHost, imapPort, smtpHost, smtpPort };
      await account.send('POST', '/api/email/accounts', { ...mailbox, ...servers });
      account.services.replies = [callTool(/^read_mail$/, {})];
      await account.ask('What is new?');
      server.stop();
    },
  },
  {
    name: 'preview of a backup',
    input: 'all of the above',
    async send(account) {
      const [password, job] = ['a long password', '/api/workspace-backup/export-jobs/one'];
      let archive = await account.send('POST', job, { password });
      // Asks again as soon as the last answer arrives, until the export is no longer running.
      while (archive.state === 'running') archive = await account.send('GET', job);
      const path = `/api/workspace-backup/download/${archive.id}`;
      const headers = { cookie: account.ownerCookie };
      // Fetches directly because `account.send` would decode the archive as text and damage its
      // bytes. As a `Uint8Array`, it is then uploaded unchanged and not as JSON.
      const content = new Uint8Array(
        await (await fetch(account.url + path, { headers })).arrayBuffer(),
      );
      const { id } = await account.send('POST', '/api/workspace-backup/upload', content);
      await account.send('POST', '/api/workspace-backup/preview', { id, password });
      // The next entry restores this upload, so the two have to stay in this order.
      account.backupId = id;
    },
  },
  {
    name: 'restore of a backup',
    input: 'all of the above. Nobody is answered meanwhile, so that it is all or nothing',
    hasNoLimit: true,
    send(account) {
      const request = { id: account.backupId, confirmation: 'RESTORE' };
      return account.send('POST', '/api/workspace-backup/restore', request);
    },
  },
];
