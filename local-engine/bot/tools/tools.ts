import { type JSONSchema7, jsonSchema, type ToolSet, tool } from 'ai';
import { type Fields, textIn } from '../../base/http/input';
import type { Workspace } from '../../context';
import { addFile, attachmentOf } from '../../homes/files/files';
import { changeAtGithub, readGithub } from '../../reach/github/tools';
import { listLetters, openLetter } from '../../reach/mail/readMail';
import type { CardRecord, ToolCall } from '../../wire';
import { askToConfirm, proposeCall } from '../asking/permission';
import { requestFor, routineCard, scheduleOf, tellRoutine } from '../practice/proposeRoutine';
import type { StepResult } from '../turn/steps';
import type { Answer, Turn } from '../turn/turn';
import { accessTool, hasGithub, hasMailbox } from './accessTool';
import { askTools } from './askTools';
import { browserTools } from './browserTools';
import { chatTools } from './chatTools';
import { dataTools } from './dataTools';
import { fitDescription } from './fitSchema';
import { attachFileTool } from './folderFiles';
import { memoryTools } from './memoryTools';
import { paidTools } from './paidTools';
import { readChat } from './readChat';
import { readFileTool } from './readFile';
import { removeAutomationTool } from './removeAutomation';
import { searchChats } from './searchChats';
import { signInTools } from './signInTools';
import { readSkill } from './skills';
import { teamTools } from './teamTools';
import { voiceNoteTool } from './voiceNotes';

/** What a model is told of a tool. */
export interface ToolWords {
  /** A name that the client knows how to word. */
  name: string;
  description: string;
  /** What it is called with. */
  schema: JSONSchema7;
}

export interface BotTool extends ToolWords {
  /** Whether the user has connected what it needs. */
  isReady?: (w: Workspace, turn: Turn) => boolean;
  /** A model hears of it only after it has called this other tool: lists of tools eat its window. */
  after?: string;
  /** It changes nothing, so several such calls may run at the same time. */
  isReading?: boolean;
  /** Under which name the client words the step, where the tool does several things. */
  stepName?: (input: Fields) => string;
  /** What the user reads beside the step. */
  detail: (input: Fields) => string;
  /** Does it; `agreed` is the card with the user's yes, if it needed one. */
  work?: (
    turn: Turn,
    input: Fields,
    agreed?: CardRecord,
  ) => string | StepResult | Promise<string | StepResult>;
  /** Something for the user to decide: the turn ends with it, the next one goes on from there.
   * Nothing when there is nothing to decide: then the work begins. */
  ask?: (turn: Turn, input: Fields, call: ToolCall) => Answer | null | Promise<Answer | null>;
}

const text: JSONSchema7 = { type: 'string' };

const MB = 1024 * 1024;

export interface OwnTool extends Omit<BotTool, 'schema'> {
  fields: Record<string, JSONSchema7>;
  needed: string[];
}

const tools: OwnTool[] = [
  searchChats,
  readChat,
  {
    name: 'skill',
    isReading: true,
    description:
      'Reads one of your skills by its name. With any other word it finds the skills that speak of it. Of a long one it gives the part that fits the question in "about".',
    fields: { name: text, about: text },
    needed: ['name'],
    detail: (input) => textIn(input, 'name'),
    work: (turn, input) => readSkill(turn, textIn(input, 'name'), textIn(input, 'about')),
  },
  readFileTool,
  {
    name: 'write_file',
    description: 'Gives the user a text file to open and save.',
    fields: { name: text, content: text },
    needed: ['name', 'content'],
    detail: (input) => textIn(input, 'name'),
    work: async (turn, input) => {
      const name = textIn(input, 'name') || 'notes.txt';
      const mime = /\.md$/i.test(name) ? 'text/markdown' : 'text/plain';
      const content = Buffer.from(String(input.content ?? ''));
      const { botId } = turn;
      const file = await addFile(turn.w, { name, mime, content, maxBytes: 10 * MB, botId });
      turn.post({ text: '', attachments: [attachmentOf(file)] });
      return `The user has the file ${name}.`;
    },
  },
  {
    name: 'trigger',
    description:
      'Plans work that repeats. The user must agree. The schedule is a cron expression with five fields in the time zone of the user. With the name of a routine that you have already it changes that one: then give only what shall be different. With a prompt and a schedule it is a new one beside it, unless "instead" is true.',
    fields: { name: text, prompt: text, schedule: text, instead: { type: 'boolean' } },
    needed: ['name'],
    detail: (input) => textIn(input, 'name'),
    ask: (turn, input, call) => {
      const [name, cron] = [textIn(input, 'name'), textIn(input, 'schedule')];
      const schedule = cron ? scheduleOf(turn.w, cron) : null;
      const words = { name, prompt: textIn(input, 'prompt'), schedule };
      const request = requestFor(turn, { ...words, isInstead: input.instead === true });
      const card = routineCard(turn, name, request);
      return proposeCall(turn, card, call);
    },
    work: ({ w }, _, agreed) => tellRoutine(w, agreed),
  },
  removeAutomationTool,
  {
    name: 'read_mail',
    isReading: true,
    isReady: hasMailbox,
    description:
      'Reads the inbox of the user. Without arguments it lists the latest letters, with words those that hold them, and with the name of a letter from such a list it gives its text.',
    fields: { words: text, letter: text },
    needed: [],
    detail: (input) => textIn(input, 'letter') || textIn(input, 'words'),
    work: ({ w }, input) => {
      const letter = textIn(input, 'letter');
      return letter ? openLetter(w, letter) : listLetters(w, textIn(input, 'words'));
    },
  },
  {
    name: 'github_read',
    isReading: true,
    isReady: hasGithub,
    description:
      'Reads from GitHub with the account of the user: a GET call of its REST API, such as /search/issues?q=… or /repos/OWNER/REPO/issues.',
    fields: { path: text },
    needed: ['path'],
    detail: (input) => textIn(input, 'path'),
    work: ({ w }, input) => readGithub(w, textIn(input, 'path')),
  },
  {
    name: 'github_change',
    isReady: hasGithub,
    description:
      'Creates or changes something at GitHub by a call of its REST API. The user sees the whole call and must confirm it. Say in a few words what it does.',
    fields: {
      what: text,
      method: { type: 'string', enum: ['POST', 'PUT', 'PATCH'] },
      path: text,
      body: { type: 'object' },
    },
    needed: ['what', 'method', 'path'],
    detail: (input) => textIn(input, 'what'),
    ask: (turn, input, call) => {
      const request = changeAtGithub(turn.w, {
        what: textIn(input, 'what'),
        method: textIn(input, 'method'),
        path: textIn(input, 'path'),
        body: input.body,
      });
      return { ...askToConfirm(turn, 'GitHub', request), call };
    },
  },
  ...askTools,
  ...memoryTools,
  ...chatTools,
  ...teamTools,
  ...dataTools,
  ...browserTools,
  ...signInTools,
  accessTool,
  ...paidTools,
  attachFileTool,
  voiceNoteTool,
];

/** What every bot can do, wherever it works. */
export const ownTools: BotTool[] = tools.map(({ fields, needed, ...rest }) => ({
  ...rest,
  schema: { type: 'object', properties: fields, required: needed, additionalProperties: false },
}));

/** The tools as a model is told of them; the work itself is done here. */
export const describeTools = (tools: ToolWords[]): ToolSet =>
  Object.fromEntries(
    tools.map(({ name, description, schema }) => [
      name,
      tool({ description: fitDescription(description), inputSchema: jsonSchema<Fields>(schema) }),
    ]),
  );
