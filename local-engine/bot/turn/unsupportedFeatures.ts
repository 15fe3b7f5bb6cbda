import { APICallError, type ModelMessage, type ToolSet } from 'ai';
import { asFields } from '../../base/http/input';
import { hashOf } from '../../base/ids';
import type { TextValues } from '../../base/texts/language';
import {
  isContextTooLong,
  isRequestTooLarge,
  readReason,
} from '../../integrations/models/modelErrors';
import type { ModelAbility } from '../../integrations/models/modelServer';
import { deniesAbility, parsePictureLimit } from '../../integrations/models/refusalReasons';
import { type LearnedLimits, recordRefusal } from './learnedLimits';
import { RefusedFiles } from './refusedFiles';
import { countFileBytes, findNamedFile, listParts, listSentFiles } from './sentFiles';
import { shortenList } from './shorten';

/** The parts of a request that a server may reject. */
interface SentRequest {
  effort: string | undefined;
  tools: ToolSet;
  messages: ModelMessage[];
}

interface Notice {
  text: string;
  values?: TextValues;
}

/** Without the system role, the model reads the same, so its user need not know. */
const notices: Record<Exclude<ModelAbility, 'system'>, Notice> = {
  effort: {
    text: 'This model does not support the chosen effort, so it uses its default.',
  },
  tools: { text: 'This model cannot use tools, so it answers without them.' },
  pictures: { text: 'This model cannot see pictures, so it answers without them.' },
  pdfs: {
    text: "This model cannot open PDFs, so it's going by their text.",
  },
};

const makeToolsNotice = (names: string[]): Notice => ({
  text: "The provider does not accept these tools, so I'm working without them: {tools}.",
  values: { tools: shortenList(names) },
});

/**
 * Matches errors about earlier tool calls, such as a missing result. These are not caused by a
 * tool definition.
 */
const historyPattern = /tool.?(result|call.?id|use.?id)|tool_calls|role\W{1,4}tool/i;
const effortPattern = /\beffort\b|reasoning.?effort|thinking.?(level|budget)/i;
const toolsPattern = /\btools?\b|\bfunctions?\b|function.?declaration/i;
/**
 * Matches errors that may not return: they give no reason, or they come from a gateway, which may
 * pass the next request to another server.
 */
const passingPattern = /invalid argument|provider returned error|'tool_choice' value/i;
const filesPattern =
  /image|picture|vision|multimodal|media|mime|base64|content.?part|\b(pdfs?|documents?|files?)\b/i;

/** Matches errors of local programs about a picture, for which they use the status of a crash. */
const brokenPicturePattern = /(load|decode|process|open|read|identify)\w* .{0,10}(image|picture)/i;

/** Returns the tools that an error message mentions, by name or by position. */
export function findNamedTools(reason: string, tools: string[]): string[] {
  const [, index] =
    /function_declarations\W(\d+)/.exec(reason) ?? /tools\W{1,2}(\d+)/.exec(reason) ?? [];
  const listed = index && tools[Number(index)];
  if (listed) return [listed];
  const [, maxCount] = /tools.*maximum length (\d+)/is.exec(reason) ?? [];
  if (maxCount) return tools.slice(Number(maxCount));
  const quoted = new Set(reason.match(/(?<![\w-])[\w-]+(?=\\?['"`’”])/g));
  return tools.filter((name) => quoted.has(name));
}

const hashTool = ({ description = '', inputSchema }: ToolSet[string]): string =>
  hashOf(description + JSON.stringify(asFields(inputSchema).jsonSchema));

/** Some servers append the whole request to their error message. */
const MAX_REASON_LENGTH = 10_000;

/**
 * Keeps track of the features that a server has rejected and omits them from further requests.
 * Many servers only report in an error what they do not support, so the result is stored.
 */
export class UnsupportedFeatures {
  /** Finds the files that the server rejects. */
  readonly files: RefusedFiles;
  /** The server rejects one of the tools, but does not say which. They stay out of this answer. */
  private hasUnclearTool = false;
  /** The request was repeated after an error that may not return. */
  private isRepetition = false;

  constructor(
    private readonly limits: LearnedLimits,
    private readonly now: () => number,
    /** The unsupported features that the server itself lists. */
    private readonly listed: ModelAbility[] = [],
  ) {
    this.files = new RefusedFiles(limits, now);
  }

  supports(ability: ModelAbility): boolean {
    return ![...this.listed, ...(this.limits.lacks ?? [])].includes(ability);
  }

  /** The number of pictures that the server accepts in a request. */
  get maxPictures(): number | undefined {
    return this.limits.pictures;
  }

  /**
   * Finds out which part of the request an error is about and omits it from now on. After an error
   * that may not return, the same request is first sent again. Returns notices for the user, or
   * null if omitting something would not help.
   */
  learnFromError(error: unknown, { effort, tools, messages }: SentRequest): Notice[] | null {
    if (!APICallError.isInstance(error) || isContextTooLong(error)) return null;
    const { statusCode: status = 500, message, requestBodyValues } = error;
    if (status > 500 || [401, 402, 429].includes(status)) return null;
    const reason = `${message} ${readReason(error)}`.slice(0, MAX_REASON_LENGTH);
    const isPassing = passingPattern.test(reason);
    if (isPassing && !this.isRepetition) {
      this.isRepetition = true;
      return [];
    }
    const denied = (['tools', 'pdfs', 'pictures'] as const).filter((one) =>
      deniesAbility(reason, one),
    );
    const deniesSystem = deniesAbility(reason, 'system');
    const pictures = listParts(messages).filter(({ type }) => type === 'image');
    const most = parsePictureLimit(reason, pictures.length);
    const isClear = denied.length > 0 || deniesSystem || most || brokenPicturePattern.test(reason);
    if (status === 500 && !isClear) return null;
    if (effort && effortPattern.test(reason)) return [this.omitFeature('effort')];
    const names = Object.keys(tools);
    if (deniesSystem) {
      if (this.supports('system')) {
        this.rememberLack('system');
        return [];
      }
      // The messages of tools have a role of their own, which such a template refuses too.
      return names.length > 0 ? [this.omitFeature('tools')] : null;
    }
    const isAboutTools = denied.includes('tools') || toolsPattern.test(reason);
    if (names.length > 0 && isAboutTools && !historyPattern.test(reason)) {
      if (denied.includes('tools')) return [this.omitFeature('tools')];
      const named = findNamedTools(reason, names);
      if (named.length > 0) return [this.omitTools(named, tools)];
      this.hasUnclearTool = true;
      return [makeToolsNotice(names)];
    }
    const files = listSentFiles(messages);
    const lacking = denied.find((one) =>
      files.some(({ isPdf }) => one === (isPdf ? 'pdfs' : 'pictures')),
    );
    if (lacking) return [this.omitFeature(lacking)];
    if (files.length === 0 || status === 404) return null;
    if (!isPassing && !filesPattern.test(reason)) return null;
    if (most && most < (this.maxPictures ?? Number.POSITIVE_INFINITY)) {
      recordRefusal(this.limits, { pictures: most }, this.now());
      return [];
    }
    const named = findNamedFile(reason, requestBodyValues, files);
    const ids = files.map(({ id }) => id);
    return this.files.tryWithoutOthers(ids, named) ? [] : null;
  }

  /** Remembers what the last errors were about, once the server has accepted a request. */
  learnFromResponse(): void {
    this.isRepetition = false;
    this.files.learnFromResponse();
  }

  /**
   * If the request was too large, lowers the limit for the size of all files together, or leaves out
   * the only one. Returns false if there was none.
   */
  limitFiles(error: unknown, messages: ModelMessage[]): boolean {
    const [newest, ...older] = isRequestTooLarge(error) ? listSentFiles(messages) : [];
    if (!newest) return false;
    const refused =
      older.length > 0
        ? { fileBytes: countFileBytes(messages) / 2 }
        : { files: [...(this.limits.files ?? []), newest.id] };
    recordRefusal(this.limits, refused, this.now());
    return true;
  }

  /** Returns the notices about features that are omitted because of earlier errors. */
  getNotices(effort: string | undefined, tools: ToolSet): Notice[] {
    const omitted = Object.keys(tools).filter((name) => this.isRefused(name, tools));
    return [
      ...(effort && !this.supports('effort') ? [notices.effort] : []),
      ...(this.supports('tools') ? [] : [notices.tools]),
      ...(this.supports('tools') && omitted.length > 0 ? [makeToolsNotice(omitted)] : []),
    ];
  }

  /** Returns the tools without the rejected ones. */
  withoutTools(tools: ToolSet): ToolSet {
    if (!this.supports('tools') || this.hasUnclearTool) return {};
    return Object.fromEntries(
      Object.entries(tools).filter(([name]) => !this.isRefused(name, tools)),
    );
  }

  private isRefused(name: string, tools: ToolSet): boolean {
    const [tool, refused] = [tools[name], this.limits.tools?.[name]];
    return tool !== undefined && refused !== undefined && refused === hashTool(tool);
  }

  private omitFeature(ability: keyof typeof notices): Notice {
    this.rememberLack(ability);
    return notices[ability];
  }

  private rememberLack(ability: ModelAbility): void {
    const lacks = [...(this.limits.lacks ?? []), ability];
    recordRefusal(this.limits, { lacks }, this.now());
  }

  private omitTools(named: string[], tools: ToolSet): Notice {
    const refused = named.flatMap((name) => {
      const tool = tools[name];
      return tool ? [[name, hashTool(tool)]] : [];
    });
    this.limits.tools = { ...this.limits.tools, ...Object.fromEntries(refused) };
    return makeToolsNotice(named);
  }
}
