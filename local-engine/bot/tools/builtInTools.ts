import { type JSONSchema7, jsonSchema, type ToolSet, tool } from 'ai';
import { type Fields, getText, requireText } from '../../base/http/input';
import type { Workspace } from '../../context';
import { createGithubChange, readGithub } from '../../integrations/github/githubApi';
import { listMailMessages, openMailMessage } from '../../integrations/mail/readMail';
import type { CardRecord, ToolCall } from '../../wire';
import { addFile, toAttachment } from '../../workspaces/files/files';
import { proposeToolChange, requestConfirmation } from '../approvals/requestApproval';
import { browserTools } from '../browser/browserTools';
import { noteAgreedAddresses } from '../browser/ownAddresses';
import { signInTools } from '../browser/signInTools';
import type { StepResult } from '../turn/steps';
import type { Answer, Turn } from '../turn/turn';
import { accessTool, hasGithub, hasMailbox } from './accessTool';
import { teamTools } from './askOtherBotTools';
import { chatTools } from './chatTools';
import { dataTools } from './dataTools';
import { attachFileTool } from './folderFiles';
import { isToolOpen } from './guestAccess';
import { memoryTools } from './memoryTools';
import { truncateDescription } from './normalizeSchema';
import { paidTools } from './paidTools';
import { readChatTool } from './readChat';
import { readFileTool } from './readFile';
import { removeAutomationTool } from './removeAutomation';
import {
  describeApprovedRoutine,
  makeRoutineCard,
  makeRoutineRequest,
  parseSchedule,
} from './routineProposal';
import { searchChatsTool } from './searchChats';
import { readSkill } from './skills';
import { askTools } from './userQuestionTools';
import { voiceNoteTool } from './voiceNotes';

/** The part of a tool that the model receives. */
export interface ToolDescription {
  /** The client has a text for each tool name, in `src/chat/activity/toolText/toolNames.ts`. */
  name: string;
  description: string;
  /** The JSON schema of the arguments. */
  schema: JSONSchema7;
}

export interface BotTool extends ToolDescription {
  /**
   * Returns whether the bot may use the tool now, and what it needs is connected. Asked again before
   * each call, because the user may have taken a right back since the turn began.
   */
  isReady: (w: Workspace, turn: Turn) => boolean;
  /**
   * Returns whether the tool has anything to work with. The model is only offered it then, which
   * saves space in the context window.
   */
  isUseful?: (w: Workspace, turn: Turn) => boolean;
  /**
   * The model is only offered this tool after it has called the one with this name. This saves
   * space in the context window.
   */
  offeredAfter?: string;
  /** The tool changes nothing, so several calls may run in parallel. */
  isReading?: boolean;
  /**
   * Returns whether the call changes something that stays when the user has the same message
   * answered again. The model then learns of it, so that it is not done twice.
   */
  isLasting?: (input: Fields, turn: Turn) => boolean | Promise<boolean>;
  /** Returns a hash of what a call does, if its input does not tell. */
  hashAct?: (turn: Turn, input: Fields) => string;
  /** Returns the name of the step in the client, for tools that do several things. */
  stepName?: (input: Fields) => string;
  /** Returns the text that the user reads beside the step. */
  describeStep: (input: Fields) => string;
  /** Runs the tool. `agreed` is the approval card, if the call needed one. */
  run?: (
    turn: Turn,
    input: Fields,
    agreed?: CardRecord,
  ) => string | StepResult | Promise<string | StepResult>;
  /**
   * Returns what the user has to decide first. The turn then ends, and the next one continues
   * after the decision. If it returns null, the tool runs at once.
   */
  askFirst?: (turn: Turn, input: Fields, call: ToolCall) => Answer | null | Promise<Answer | null>;
}

const text: JSONSchema7 = { type: 'string' };

const MB = 1024 * 1024;

export interface BuiltInTool extends Omit<BotTool, 'schema' | 'isReady'> {
  /** Without it, the tool needs nothing. */
  isReady?: BotTool['isReady'];
  parameters: Record<string, JSONSchema7>;
  required: string[];
}

const tools: BuiltInTool[] = [
  searchChatsTool,
  readChatTool,
  {
    name: 'skill',
    isReading: true,
    description:
      'Reads one of your skills by its name. With any other word it finds the skills that mention it. From a long one it gives the part that fits the question in "about".',
    parameters: { name: text, about: text },
    required: ['name'],
    describeStep: (input) => getText(input, 'name'),
    run: (turn, input) => readSkill(turn, getText(input, 'name'), getText(input, 'about')),
  },
  readFileTool,
  {
    name: 'write_file',
    description: 'Gives the user a text file to open and save.',
    parameters: { name: text, content: text },
    required: ['name', 'content'],
    describeStep: (input) => getText(input, 'name'),
    run: async (turn, input) => {
      const name = getText(input, 'name') || 'notes.txt';
      const mime = /\.md$/i.test(name) ? 'text/markdown' : 'text/plain';
      const content = Buffer.from(requireText(input, 'content'));
      const { botId } = turn;
      const file = await addFile(turn.w, { name, mime, content, maxBytes: 10 * MB, botId });
      turn.post({ text: '', attachments: [toAttachment(file)] });
      return `The user has received the file ${name}.`;
    },
  },
  {
    name: 'trigger',
    isLasting: () => true,
    description:
      'Plans work for later, once or again and again, such as a reminder. The user must agree. The schedule is in the time zone of the user: a moment such as 2026-12-31T09:30 for a single time, or a cron expression with five fields for work that repeats. With the name of a routine that you already have it changes that one: then give only what should be different. With a prompt and a schedule it is a new one beside it, unless "instead" is true.',
    parameters: { name: text, prompt: text, schedule: text, instead: { type: 'boolean' } },
    required: ['name'],
    describeStep: (input) => getText(input, 'name'),
    askFirst: (turn, input, call) => {
      const [name, cron] = [getText(input, 'name'), getText(input, 'schedule')];
      const schedule = cron ? parseSchedule(turn.w, cron) : null;
      const words = { name, prompt: getText(input, 'prompt'), schedule };
      const request = makeRoutineRequest(turn, { ...words, isInstead: input.instead === true });
      const card = makeRoutineCard(turn, name, request);
      return proposeToolChange(turn, card, call);
    },
    run: async ({ w }, input, agreed) => {
      const result = describeApprovedRoutine(w, agreed);
      await noteAgreedAddresses(w, input);
      return result;
    },
  },
  removeAutomationTool,
  {
    name: 'read_mail',
    isReading: true,
    isReady: hasMailbox,
    description:
      'Reads the inbox of the user. Without arguments it lists the latest emails, with words those that contain them, and with the name of an email from such a list it gives its text.',
    parameters: { words: text, email: text },
    required: [],
    describeStep: (input) => getText(input, 'email') || getText(input, 'words'),
    run: ({ w }, input) => {
      const email = getText(input, 'email');
      return email ? openMailMessage(w, email) : listMailMessages(w, getText(input, 'words'));
    },
  },
  {
    name: 'github_read',
    isReading: true,
    isReady: hasGithub,
    description:
      'Reads from GitHub with the account of the user: a GET call of its REST API, such as /search/issues?q=… or /repos/OWNER/REPO/issues.',
    parameters: { path: text },
    required: ['path'],
    describeStep: (input) => getText(input, 'path'),
    run: ({ w }, input) => readGithub(w, getText(input, 'path')),
  },
  {
    name: 'github_change',
    isLasting: () => true,
    isReady: hasGithub,
    description:
      'Creates or changes something at GitHub by a call of its REST API. The user sees the whole call and must confirm it. Say in a few words what it does.',
    parameters: {
      what: text,
      method: { type: 'string', enum: ['POST', 'PUT', 'PATCH'] },
      path: text,
      body: { type: 'object' },
    },
    required: ['what', 'method', 'path'],
    describeStep: (input) => getText(input, 'what'),
    askFirst: (turn, input, call) => {
      const request = createGithubChange(turn.w, {
        what: getText(input, 'what'),
        method: getText(input, 'method'),
        path: getText(input, 'path'),
        body: input.body,
      });
      return { ...requestConfirmation(turn, 'GitHub', request), call };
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

export const builtInTools: BotTool[] = tools.map(({ parameters, required, isReady, ...rest }) => ({
  ...rest,
  isReady: (w, turn) => isToolOpen(turn, rest.name) && (isReady?.(w, turn) ?? true),
  schema: {
    type: 'object',
    properties: parameters,
    required: required,
    additionalProperties: false,
  },
}));

/**
 * Converts tools for the AI SDK. They have no `execute` function, because the engine runs the
 * calls itself.
 */
export const describeTools = (tools: ToolDescription[]): ToolSet =>
  Object.fromEntries(
    tools.map(({ name, description, schema }) => [
      name,
      tool({
        description: truncateDescription(description),
        inputSchema: jsonSchema<Fields>(schema),
      }),
    ]),
  );
