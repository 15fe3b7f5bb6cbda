import { SECRET_MASK } from '../../../src/engine/maskUrlSecrets';
import type { Fields } from '../../base/http/input';
import { runInOrder } from '../../base/runInOrder';
import { translate } from '../../base/texts/language';
import { createCardText } from '../../base/texts/translatableText';
import type { Workspace } from '../../context';
import { isOwnAddress, mentionsOwnAddress } from '../../integrations/connectors/guardedFetch';
import {
  doesMore,
  hasReadingName,
  isFinal,
  isReadOnlyTool,
  runsFile,
} from '../../integrations/connectors/isReadOnlyTool';
import {
  canUseKeys,
  findServer,
  getPermissionKey,
  getSetupTarget,
  type McpServer,
  type ServerTool,
  type Setup,
} from '../../integrations/connectors/mcpServers';
import { reportAuthFailure } from '../../integrations/connectors/reportAuthFailure';
import { callTool } from '../../integrations/connectors/serverRequests';
import { formatToolName, getModelToolName } from '../../integrations/connectors/toolNames';
import { isMintRunner } from '../../integrations/mint/writeManifest';
import { canAccessHost } from '../../integrations/networkAccess';
import type { ChangeQuestion } from '../../sharing/guestFileRules';
import { findCallQuestion, findOpenFolder } from '../../sharing/lentPrograms';
import { hideInError, hideInResult } from '../../sharing/lentTexts';
import { findLentApps, findLoan, getOriginalBot, isSameLoan, type Loan } from '../../sharing/loan';
import { findClosedWord } from '../../sharing/namedFiles';
import { askOwnerIfNeeded } from '../../sharing/ownerRequest';
import { hasFilesHere } from '../../sharing/programPlaces';
import { leaveOutPaths, leaveOutTexts } from '../../sharing/readArguments';
import type { ToolCall } from '../../wire';
import { requireBot } from '../../workspaces/bots/bots';
import { addFile, toAttachment } from '../../workspaces/files/files';
import { hideVaultValues } from '../../workspaces/vault/secrets';
import { hasRunUnattended } from '../approvals/earlierRuns';
import { requestCallApproval } from '../approvals/requestApproval';
import { listAddresses, listTexts, readAddress } from '../browser/findAddresses';
import { tellsTooMuch } from '../browser/toldLength';
import type { StepResult } from '../turn/steps';
import type { Turn } from '../turn/turn';
import { getTurnResources, type ResourceOwner } from '../turn/turnResources';
import type { BotTool, ToolDescription } from './builtInTools';
import { fitInput } from './fitInput';
import { formatArguments } from './formatArguments';
import { canUseService } from './guestAccess';
import { normalizeSchema, truncateDescription } from './normalizeSchema';

/** A tool of a connected service, with the names that the service uses. */
export interface ServiceTool {
  server: string;
  tool: ServerTool;
  /** Set if the service is lent by another user. */
  loan?: Loan | undefined;
}

const MB = 1024 * 1024;

/**
 * Returns why a bot may not use a service: it is switched off, or its key is not shared with the
 * bot. Returns null if it may.
 */
export function findServiceBlock(
  { w, botId }: ResourceOwner,
  server: McpServer,
): 'off' | 'key' | null {
  const isOpen = requireBot(w, botId).settings.mcpServers?.includes(server.name) ?? true;
  if (!server.enabled || !isOpen) return 'off';
  return canUseKeys(w, server, botId) ? null : 'key';
}

export const KEY_NOT_ALLOWED = 'the user has not allowed you its key in the vault';

export interface ServiceCall {
  server: string;
  tool: string;
  loan?: Loan | undefined;
  /** Whether the owner of a lent service has agreed to this call. */
  isAgreed?: boolean;
  /** The answer of `findOpenFolder()` when the owner was asked. */
  openFolder?: string | null;
}

/**
 * Like `findServiceBlock`, for one tool. The guest of a lent bot decides about each service. What is lent can
 * change while a bot answers.
 */
function findCallBlock(turn: Turn, { server: name, tool, loan }: ServiceCall) {
  const owner = loan ? getOriginalBot(loan) : turn;
  const server = findServer(owner.w, name);
  const isOpen = loan
    ? isSameLoan(getTurnResources(turn).services, loan) && findLentApps(loan)(server)
    : canUseService(turn, name, tool);
  return isOpen ? findServiceBlock(owner, server) : 'off';
}

const findTool = ({ w }: ResourceOwner, { server, tool }: ServiceCall): ServerTool | undefined =>
  findServer(w, server).tools?.find(({ name }) => name === tool);

const unpacks = /unpack|unzip|untar|decompress|\bextract.*\b(archive|files|tar|zip)\b/i;
const converts =
  /^(?=.*(convert|render|compil)).*\b(diagram|document|file|html|latex|markdown|page|pdf)/i;
const makesPdf = /(creat|export|generat|print).*pdf/i;

/**
 * Returns whether a tool may open files that no argument names: an archive can hold closed ones, and a text
 * can include them in its page, as in `![](~/.ssh/id_rsa)`.
 */
function opensOthers(loan: Loan, call: ServiceCall): boolean {
  const { description = '' } = findTool(getOriginalBot(loan), call) ?? {};
  return [call.tool.replaceAll('_', ' '), ...description.split(/[.\n]/)].some((sentence) =>
    [unpacks, converts, makesPdf].some((one) => one.test(sentence)),
  );
}

/**
 * What a command takes for more than a word, such as "-o a.txt" or "a; b". Many programs pass on what they are given
 * to a shell, also names and kinds of files.
 */
const forShell = /(?<![\p{L}\p{N}])--?[a-z]|[;&|<>`\n]|\$\(/iu;

/** Returns whether a call only reads. If a foreign bot can reach a shell here, no text may run something. */
const isReadingCall = (tool: ServerTool, input: Fields, canRunHere: boolean): boolean =>
  isReadOnlyTool(tool) &&
  !doesMore({ ...tool, inputSchema: normalizeSchema(tool.inputSchema) }, input) &&
  !(canRunHere && listTexts(input).some((text) => forShell.test(text)));

/** A service on the internet runs nothing here, and has no folder open. */
const isProgramHere = async (setup: Setup | null): Promise<boolean> =>
  setup !== null && (await hasFilesHere(setup));

/** If a lent service marks none of its tools as reading, their names decide. */
async function isLentReading(loan: Loan, call: ServiceCall, input: Fields): Promise<boolean> {
  const { tools = [], setup } = findServer(loan.owner, call.server);
  const tool = findTool(getOriginalBot(loan), call);
  const isNamedReading =
    hasReadingName(call.tool, tools) &&
    listAddresses(leaveOutPaths(input)).length === 0 &&
    !tools.some(({ isReading }) => isReading);
  return (
    tool !== undefined &&
    isReadingCall(
      { ...tool, isReading: tool.isReading || isNamedReading },
      input,
      await isProgramHere(setup),
    )
  );
}

/**
 * Like `findCallQuestion()`. A tool that is not known to read only may write. No lasting yes covers what
 * cannot be undone.
 */
async function findQuestion(
  turn: Turn,
  loan: Loan,
  call: ServiceCall,
  input: Fields,
): Promise<ChangeQuestion | null> {
  const isReading = await isLentReading(loan, call, input);
  const schema = findTool(getOriginalBot(loan), call)?.inputSchema ?? {};
  for (const host of listHosts(leaveOutTexts(input, schema, isReading)))
    if (!(await canAccessHost(turn.w, host)))
      throw new Error('The network of the owner is closed.');
  // A bot that writes back a text as it has read it would overwrite what is hidden there.
  if (!isReading && JSON.stringify(input).includes(SECRET_MASK))
    throw new Error(`“${SECRET_MASK}” stands for something that is hidden from you. Leave it out.`);
  const question = await findCallQuestion(loan, {
    server: call.server,
    input,
    isReading,
    opensOthers: opensOthers(loan, call),
    staysInPlace: isReading && hasReadingName(call.tool, findServer(loan.owner, call.server).tools),
    listsNames: isReading && /^list/i.test(call.tool),
    getsOne: isReading && /^get/i.test(call.tool),
  });
  return !isReading && isFinal(call.tool) ? {} : question;
}

/** Splits a text before each host, as in `view-source:http://a.example` and `mongodb://a.example`. */
const beforeHost = /(?<![a-z])(?:https?|wss?):|:\/\/(?!\/)/i;
const beginsWithAddress = /^[\s"'[]*[a-z][\w+.:-]*:\/\//i;

/**
 * Returns where a call may lead. A longer text opens nothing if it only mentions an address, but programs
 * also open an address with blanks in it.
 */
function listHosts(input: unknown): Set<string> {
  const texts = listTexts(input);
  const parts = texts
    .filter((text) => !/\S\s+\S/.test(text) || beginsWithAddress.test(text))
    .flatMap((text) => text.split(/[\s,;"']+/));
  const hosts = parts.flatMap((part) =>
    // Browsers need no scheme before this name either.
    part
      .replace(/^localhost(?![\w.-])/i, '://$&')
      .split(beforeHost)
      .slice(1),
  );
  const addresses = [...texts, ...parts, ...hosts.map((host) => `http:${host}`)];
  return new Set(addresses.flatMap((address) => readAddress(address)?.hostname ?? []));
}

/** Calls a tool of a service. Returns its text for the bot and its files for the user. */
export async function callServiceTool(
  turn: Turn,
  { server, tool, loan, isAgreed = false, openFolder }: ServiceCall,
  given: Fields,
): Promise<StepResult> {
  const owner = loan ? getOriginalBot(loan) : turn;
  const reason = findCallBlock(turn, { server, tool, loan });
  if (reason === 'off') throw new Error(`The user has switched ${server} off.`);
  if (reason === 'key') throw new Error(`${server}: ${KEY_NOT_ALLOWED}.`);
  const input = fitInput(findTool(owner, { server, tool })?.inputSchema ?? {}, given);
  // A service may drive the owner's own browser, which has the owner's cookie.
  const { settings } = turn.w;
  const isOwn =
    mentionsOwnAddress(settings, JSON.stringify(input)) ||
    listAddresses(input).some((address) => isOwnAddress(settings, address));
  if (isOwn) throw new Error('No tool may open the address of Tolva itself.');
  const call = { server, input };
  const run = async () => {
    turn.signal.throwIfAborted();
    const opened = loan && openFolder !== undefined ? await findOpenFolder(loan, call) : null;
    if (opened && opened !== openFolder)
      throw new Error('Another folder was opened there after the owner was asked. Ask once more.');
    if (loan && (await findQuestion(turn, loan, { server, tool }, input)) && !isAgreed)
      throw new Error('The owner has not agreed to this.');
    const request = { tool, input, signal: turn.signal, grantId: loan?.grant.id };
    return callTool(owner.w, server, request).catch((error: unknown) => {
      reportAuthFailure(owner.w, server, error);
      throw loan ? hideInError(owner.w, error) : error;
    });
  };
  // Another call of this guest could open another folder between the check and the answer.
  const isShared = loan && (await isProgramHere(findServer(owner.w, server).setup));
  const result = await (isShared ? runInOrder(`${loan.grant.id} ${server}`, run) : run());
  const { text, files } = loan ? await hideInResult(owner.w, result) : result;
  const { w, botId } = turn;
  const attachments = [];
  for (const file of files) {
    attachments.push(toAttachment(await addFile(w, { ...file, botId, maxBytes: 100 * MB })));
  }
  return { text, attachments, done: formatServiceCall(turn, server, tool) };
}

/** Describes a call for the user. Its arguments are left out. */
export const formatServiceCall = ({ w }: Turn, service: string, tool: string): string =>
  translate(w, 'Used “{tool}” in {service}', { tool: formatToolName(tool), service });

export const describeServiceTool = ({ server, tool }: ServiceTool): ToolDescription => ({
  name: getModelToolName(server, tool.name),
  description: truncateDescription(tool.description),
  schema: normalizeSchema(tool.inputSchema),
});

/**
 * Returns whether a call may run without approval. A service may wrongly claim that a tool only
 * reads, so its claim alone is not enough.
 */
async function runsWithoutApproval(
  turn: Turn,
  { server, tool, loan }: ServiceTool,
  call: ToolCall,
): Promise<boolean> {
  const { input } = call;
  const { w } = loan ? getOriginalBot(loan) : turn;
  if (isMintRunner(w, findServer(w, server).setup)) return true;
  const isBorrowed = !loan && findLoan(turn.w, turn.botId) !== undefined;
  const isReading = loan
    ? await isLentReading(loan, { server, tool: tool.name }, input)
    : isReadingCall(
        tool,
        input,
        isBorrowed && (await isProgramHere(findServer(w, server).setup)),
      ) && !(isBorrowed && findClosedWord({ input, isReading: true, isUnknown: false }));
  // A tool that fetches any address could leak text that the bot has put into the address.
  if (isReading && !(await tellsTooMuch(turn, input))) return true;
  if (!tool.isReading) return false;
  // Earlier runs in the guest's workspace do not count as permission for a service that another
  // user lends.
  return !loan && hasRunUnattended(turn, ({ name }) => name === call.name);
}

/**
 * Wraps a service tool as a bot tool. Calls that only read run at once, all others need approval.
 */
export const makeServiceBotTool = (turn: Turn, { server, tool, loan }: ServiceTool): BotTool => ({
  ...describeServiceTool({ server, tool }),
  isReady: () => findCallBlock(turn, { server, tool: tool.name, loan }) === null,
  isReading: isReadOnlyTool(tool),
  isLasting: (input) => !isReadingCall(tool, input, false),
  describeStep: () => formatServiceCall(turn, server, tool.name),
  async askFirst(_, given, call) {
    const service = { server, tool: tool.name };
    const input = fitInput(tool.inputSchema, given);
    const question = loan ? await findQuestion(turn, loan, service, input) : null;
    // In a room, everyone can read the result, so the owner of the service is always asked.
    if (
      !question &&
      loan?.invite.terms.within !== 'room' &&
      (await runsWithoutApproval(turn, { server, tool, loan }, { ...call, input }))
    ) {
      return null;
    }
    if (loan?.invite.terms.computer?.asksFirst && runsFile(tool, input))
      throw new Error('Write the code itself into the call, so that the owner can read it.');
    // `askOwner()` hides other passwords from the owner than from the guest.
    const shown = loan ? input : hideVaultValues(turn.w, input);
    const card = makeServiceCard(loan?.owner ?? turn.w, { server, tool }, shown);
    if (!loan) return requestCallApproval(turn, card, call);
    const openFolder = await findOpenFolder(loan, { server, input });
    const serviceCall = { ...card.serviceCall, openFolder };
    return askOwnerIfNeeded(turn, loan, { ...card, serviceCall }, call, question);
  },
  run: (_, input) => callServiceTool(turn, { server, tool: tool.name, loan }, input),
});

const makeServiceCard = (w: Workspace, { server, tool }: ServiceTool, input: Fields) => ({
  ...createCardText(
    w,
    {
      text: 'Allow “{tool}” in {service}?',
      values: { tool: formatToolName(tool.name), service: server },
    },
    ...formatArguments(input),
  ),
  tool: getModelToolName(server, tool.name),
  allowKey: getPermissionKey(server, tool.name),
  serviceCall: { server, tool: tool.name, place: getSetupTarget(findServer(w, server).setup) },
});
