/*
 * Builds made-up exports of several assistants, as zip files or JSON text, for tests that import
 * the same source more than once. Each builder takes an edition and returns what that source would
 * give at that time: later editions add chats, messages, memories or bots, rename some and drop
 * others. Ids and dates are fixed, so two editions differ only where the code says so. `exportsOf`
 * collects the builders by name for `ImportingPage`.
 */
import type { ImportPlatform } from '../../../src/engine/migration/migrationDocument';
import { createZip } from '../../../src/migration/testing/writeZip';

/**
 * The exports that Ada's assistants give her. The data folder holds the first ones, and of some
 * also the second. A year later she imports the third.
 */
export type Edition = 1 | 2 | 3;

/**
 * Each builder here sets either `file` or `text`, never both.
 */
export interface Export {
  platform: ImportPlatform;
  file?: File;
  text?: string;
}

/**
 * Counts minutes from 10:00 UTC of the day, so `iso('2025-03-01', 2)` gives
 * `2025-03-01T10:02:00.000Z`. The result does not depend on the clock or time zone of the
 * computer.
 */
const iso = (day: string, minute = 0) =>
  new Date(Date.parse(`${day}T10:00:00Z`) + minute * 60_000).toISOString();

/** Items that exist from an edition on. */
const since =
  (edition: Edition) =>
  <Item>(first: Edition, ...items: Item[]): Item[] =>
    edition >= first ? items : [];

interface Chat {
  id: string;
  title: string;
  day: string;
  /** Questions and answers take turns. */
  texts: string[];
  /**
   * The `uuid` of a project. Without it the exported chat has no `project_uuid` field at all.
   */
  project?: string;
}

/**
 * The position of a text decides its id, sender and time: in `apples`, text 0 is `apples-0` from
 * the human at 10:00, and text 1 is `apples-1` from the assistant at 10:01. New texts therefore
 * have to go at the end, or known messages would change their ids. The update time is one minute
 * after the last message, here 10:02, and moves on when a chat grows.
 */
const claudeChat = ({ id, title, day, texts, project }: Chat) => ({
  uuid: id,
  name: title,
  created_at: iso(day),
  updated_at: iso(day, texts.length),
  ...(project && { project_uuid: project }),
  chat_messages: texts.map((text, at) => ({
    uuid: `${id}-${at}`,
    text,
    sender: at % 2 === 0 ? 'human' : 'assistant',
    created_at: iso(day, at),
  })),
});

const zipFile = (files: Record<string, unknown>) => new File([createZip(files)], 'export.zip');

function claude(edition: Edition): Export {
  const from = since(edition);
  // The entries are joined with blank lines below, and the one about likes contains a blank line
  // itself. Splitting the text at blank lines therefore gives one piece more than there are
  // entries.
  const memory = [
    'Ada is allergic to nuts.',
    'Dr. Meier is her dentist.',
    'Dr. Klein is her GP.',
    'She lives in Kraków.',
    '**Likes**\n\n- Green tea\n- Old maps',
    ...from(3, 'She learns Portuguese.'),
  ];
  // Each chat covers one kind of change. `apples` grows by two messages, `tyres` gets a new title,
  // `compost` joins a project in edition 2 and `hedges` in edition 3, `receipts` loses its
  // project, and `lisbon` is new. The ids stay the same throughout.
  const chats: Chat[] = [
    {
      id: 'apples',
      title: 'Apples',
      day: '2025-03-01',
      texts: [
        'Which apples keep until spring?',
        'Boskoop and Idared, in a cool cellar.',
        ...from(3, 'And pears?', 'Only the hard ones.'),
      ],
      project: 'garden',
    },
    {
      id: 'tyres',
      title: edition < 3 ? 'Tyres' : 'Winter tyres for the old car',
      day: '2025-03-02',
      texts: ['When do I change tyres?', 'From October to Easter.'],
    },
    {
      id: 'compost',
      title: 'Compost',
      day: '2025-03-03',
      texts: ['May orange peel go on the compost?', 'Yes, in small pieces.'],
      ...(edition >= 2 && { project: 'garden' }),
    },
    {
      id: 'hedges',
      title: 'Hedges',
      day: '2025-03-04',
      texts: ['How high may a hedge be?', 'That depends on the town.'],
      ...(edition >= 3 && { project: 'garden' }),
    },
    {
      id: 'receipts',
      title: 'Receipts',
      day: '2025-03-05',
      texts: ['How long do I keep receipts?', 'Ten years.'],
      // This project was deleted, and its chats stayed.
      ...(edition < 3 && { project: 'taxes' }),
    },
    ...from(3, {
      id: 'lisbon',
      title: 'Lisbon',
      day: '2026-11-01',
      texts: ['Where do I stay in Lisbon?', 'In Graça, above the river.'],
    }),
  ];
  const file = (filename: string, content: string, day: string) => ({
    filename,
    content,
    created_at: iso(day),
  });
  // Edition 3 changes the instructions and the text of `pruning.md` and adds `pests.md`, while the
  // other two documents stay equal. The changed document keeps its name and date, so only its
  // content shows the difference.
  const projects = [
    {
      uuid: 'garden',
      name: 'Garden',
      description: 'All about the orchard',
      prompt_template: edition < 3 ? 'Answer like a gardener.' : 'Answer like an old gardener.',
      docs: [
        file(
          'pruning.md',
          edition < 3 ? 'Cut in winter.' : 'Cut in winter, never in frost.',
          '2025-02-01',
        ),
        file('soil.md', 'Clay, with some sand.', '2025-02-01'),
        file('water.md', 'Twice a week.', '2025-02-01'),
        ...from(3, file('pests.md', 'Ladybirds eat aphids.', '2026-10-01')),
      ],
    },
    {
      uuid: 'taxes',
      name: 'Taxes',
      description: 'Papers for the tax office',
      prompt_template: 'Be exact.',
      docs: [],
    },
  ];
  // From edition 3 on only the first project is exported, so `garden` has to stay first in the
  // list. `taxes` disappears in the same edition in which `receipts` stops naming it.
  return {
    platform: 'claude_duet',
    file: zipFile({
      'users.json': [{ uuid: 'ada-private' }],
      'conversations.json': chats.map(claudeChat),
      'memories.json': [{ conversations_memory: memory.join('\n\n') }],
      'projects.json': edition < 3 ? projects : projects.slice(0, 1),
    }),
  };
}

/** Ada's other account. Both know about her allergy. */
function claudeAtWork(edition: Edition): Export {
  const minutes: Chat = {
    id: 'minutes',
    title: 'Minutes',
    day: '2025-04-01',
    texts: [
      'Shorten these minutes.',
      'Done: one page.',
      ...since(edition)(3, 'Shorter.', 'Half a page.'),
    ],
  };
  // The platform is the same as in `claude`, and the user's `uuid` tells the accounts apart. The
  // sentence about the allergy matches the other account's word for word, so importing both brings
  // in the same memory twice.
  return {
    platform: 'claude_duet',
    file: zipFile({
      'users.json': [{ uuid: 'ada-at-work' }],
      'conversations.json': [claudeChat(minutes)],
      'memories.json': [
        { conversations_memory: 'Ada is allergic to nuts.\n\nShe leads the sales team.' },
      ],
      'projects.json': [],
    }),
  };
}

function chatGpt(edition: Edition): Export {
  const texts = [
    'Remember that I have two cats.',
    'I will remember your two cats.',
    ...since(edition)(3, 'What do they eat?', 'Mostly fish.'),
  ];
  // The messages form a chain linked in both directions. With two texts, `cats-0` has no parent
  // and the child `cats-1`, which has no children. In edition 3 `cats-1` gets the child `cats-2`,
  // so a known node changes although its text does not.
  const nodes = texts.map((text, at) => ({
    id: `cats-${at}`,
    parent: at > 0 ? `cats-${at - 1}` : null,
    children: at < texts.length - 1 ? [`cats-${at + 1}`] : [],
    message: {
      id: `cats-${at}`,
      author: { role: at % 2 === 0 ? 'user' : 'assistant' },
      create_time: Date.parse(iso('2025-05-01', at)) / 1000,
      content: { content_type: 'text', parts: [text] },
    },
  }));
  // Times are in seconds here, hence the division by 1000. `current_node` is the last message of
  // the chain, and `mapping` holds the nodes by their id.
  return {
    platform: 'chatgpt_dots',
    file: zipFile({
      'user.json': { id: 'ada' },
      'chat.html': '<html></html>',
      'conversations.json': [
        {
          conversation_id: 'cats',
          title: edition < 3 ? 'Two cats' : 'Cats and fish',
          create_time: Date.parse(iso('2025-05-01')) / 1000,
          update_time: Date.parse(iso('2025-05-01', texts.length)) / 1000,
          current_node: nodes.at(-1)?.id,
          mapping: Object.fromEntries(nodes.map((node) => [node.id, node])),
        },
      ],
    }),
  };
}

function grok(edition: Edition): Export {
  const texts = [
    'Who won in 1954?',
    'Germany.',
    ...since(edition)(3, 'And in 1958?', 'Brazil, with Pelé.'),
  ];
  // The id and the creation time stay fixed, while the time of change follows the number of texts:
  // 10:02 with two, 10:04 with four.
  const conversation = {
    id: 'football',
    user_id: 'ada',
    title: 'Football',
    create_time: iso('2025-06-01'),
    modify_time: iso('2025-06-01', texts.length),
  };
  const responses = texts.map((message, at) => ({
    response: {
      _id: `football-${at}`,
      sender: at % 2 === 0 ? 'human' : 'assistant',
      message,
      create_time: iso('2025-06-01', at),
    },
  }));
  return {
    platform: 'grok_bot',
    file: zipFile({ 'prod-grok-backend.json': { conversations: [{ conversation, responses }] } }),
  };
}

/** Its log has lines without an id and a time, and equal ones. */
function muse(edition: Edition): Export {
  // Equal lines are separate events. `Opened the mail` occurs twice at first and three times in
  // edition 3, so comparing texts alone would miss the new one. New lines come at the end, as in a
  // growing log.
  const log = [
    'Opened the mail',
    'Opened the calendar',
    'Opened the mail',
    ...since(edition)(3, 'Wrote a letter', 'Opened the mail'),
  ];
  return {
    platform: 'muse_spark',
    file: zipFile({
      'manifest.json': { app: 'muse', account_id: 'ada' },
      'agents.json': [{ id: 'iris', name: 'Iris', instructions: 'Be kind.' }],
      'chats/letters.json': {
        id: 'letters',
        agent_id: 'iris',
        title: 'Letters',
        created_at: iso('2025-07-01'),
        messages: [
          { id: 1, role: 'user', text: 'Read my letters', created_at: iso('2025-07-01') },
          { id: 2, role: 'agent', text: 'There are two.', created_at: iso('2025-07-01', 1) },
        ],
      },
      'log/activity.jsonl': log.map((text) => JSON.stringify({ text })).join('\n'),
    }),
  };
}

/** ChatGPT describes itself in a chat. */
const chatGptDescription = (edition: Edition): Export => ({
  platform: 'chatgpt_dots',
  text: JSON.stringify({
    format: 'grok-bot-export',
    version: 1,
    bots: [
      {
        name: 'ChatGPT',
        instructions: 'Answer briefly.',
        memories: ['Ada plays the cello', ...since(edition)(3, 'Her cello is from 1890')],
        user_facts: ['Born in Gdańsk'],
        skills: [{ name: 'Practice plan', instructions: 'Scales first.' }],
      },
    ],
  }),
});

/** The bots of Grok Bot. Two names have no Latin letters, and later files begin with another bot. */
function grokBots(edition: Edition): Export {
  // These bots have no ids. From edition 2 on `Scout` comes first and moves the others back by one
  // place, so a bot cannot be recognised by its position.
  const bots = [
    ...since(edition)(2, { name: 'Scout', memories: ['Looks for flats'] }),
    {
      name: 'Вера',
      instructions: 'Ты помогаешь с письмами.',
      memories: ['Пишет письма маме', ...since(edition)(3, 'Мама живёт в Минске')],
      routines: [{ name: 'Morning', prompt: 'Say hello', cron: '0 9 * * *', tz: 'Europe/Warsaw' }],
    },
    { name: 'Анна', instructions: 'Ты считаешь расходы.', memories: ['Считает расходы'] },
    {
      name: 'Researcher',
      instructions: 'Name your sources.',
      memories: ['Reads the trade press'],
      skills: [{ name: 'Sources', instructions: 'Two for each claim.' }],
    },
  ];
  const format = { format: 'grok-bot-export', version: 1 };
  return { platform: 'grok_bot', text: JSON.stringify({ ...format, bots }) };
}

/** The team of another Tolva. Its bots have ids, and one is renamed later. */
function tolvaTeam(edition: Edition): Export {
  // The skill text is made from the name, so renaming a bot also changes its skill: `Planner`
  // gives `Write like a planner.`, and `Chief planner` gives `Write like a chief planner.` Without
  // notes the bot has an empty memory.
  const bot = (key: string, name: string, soul: string, notes?: string) => ({
    ...{ key, name, soul, appearance: { color: 'green' } },
    skills: [{ name: 'tone', instructions: `Write like a ${name.toLowerCase()}.` }],
    seed: { memory: notes ? { 'MEMORY.md': notes } : {} },
  });
  // The ids are constants, so the planner keeps its id when its name changes in edition 3. The
  // cook's id is used only from that edition on.
  const [planner, editor, cook] = [
    '5b0e7b0c-3a51-4a0e-9d0c-0c4f1f7a1d01',
    '5b0e7b0c-3a51-4a0e-9d0c-0c4f1f7a1d02',
    '5b0e7b0c-3a51-4a0e-9d0c-0c4f1f7a1d03',
  ] as const;
  const bots = [
    ...since(edition)(3, bot(cook, 'Cook', 'Only what is in season.')),
    bot(
      planner,
      edition < 3 ? 'Planner' : 'Chief planner',
      'Plan the week.',
      '- Mondays are free\n',
    ),
    bot(editor, 'Editor', 'Cut every second word.'),
  ];
  const schedule = { type: 'daily', time: '08:30' };
  // The routine names its bot by id, so it still belongs to the planner after the renaming.
  const routines = [{ key: 'r1', agent: planner, name: 'Week', prompt: 'Plan it', schedule }];
  return {
    platform: 'custom_other',
    text: JSON.stringify({ format: 'openkova.backup', version: 1, name: 'Office', bots, routines }),
  };
}

/** A team file without ids, as friends write it. */
const friendsTeam = (edition: Edition): Export => ({
  platform: 'custom_other',
  text: JSON.stringify({
    format: 'openkova.package',
    package: {
      agents: [
        ...since(edition)(2, { name: 'Guide', soul: 'Know every path.' }),
        { name: 'Baker', soul: 'Bake bread.', memory: '- The oven is old\n- Rye sells best' },
        { name: 'Пекарь', soul: 'Пеки хлеб.', memory: '- Печь старая\n- Лучше всего ржаной' },
      ],
    },
  }),
});

/**
 * A builder has to be listed here before `ImportingPage.import` can use it by name. `satisfies`
 * checks the signature of each builder but keeps the exact keys; a type annotation with
 * `Record<string, ...>` would turn `ExportName` into any string. Editions 1 and 2 differ only in
 * `claude`, `grokBots` and `friendsTeam`; the other builders change in edition 3 alone.
 */
export const exportsOf = {
  claude,
  claudeAtWork,
  chatGpt,
  chatGptDescription,
  grok,
  grokBots,
  muse,
  tolvaTeam,
  friendsTeam,
} satisfies Record<string, (edition: Edition) => Export>;

export type ExportName = keyof typeof exportsOf;
