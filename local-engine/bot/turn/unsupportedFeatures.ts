import { createHash } from 'node:crypto';
import { APICallError, type ModelMessage, type ToolSet } from 'ai';
import { asFields } from '../../base/http/input';
import { hashOf } from '../../base/ids';
import type { TextValues } from '../../base/texts/language';
import { isContextTooLong } from '../../integrations/models/modelErrors';
import type { ModelAbility } from '../../integrations/models/modelServer';
import { type LearnedLimits, recordRefusal } from './learnedLimits';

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

const notices: Record<ModelAbility, Notice> = {
  effort: {
    text: 'This model does not support the chosen effort, so it uses its default.',
  },
  tools: { text: 'This model cannot use tools, so it answers without them.' },
  pictures: { text: 'This model cannot see pictures, so it answers without them.' },
  pdfs: {
    text: "The provider cannot open one of the PDFs, so I'm going by the text of these files.",
  },
};

const makeToolsNotice = (names: string[]): Notice => ({
  text: "The provider does not accept these tools, so I'm working without them: {tools}.",
  values: { tools: names.slice(0, 5).join(', ') + (names.length > 5 ? ' …' : '') },
});

interface Picture {
  id: string;
  size: number;
}

function getPicture(part: object): Picture | null {
  const { type, image, data, mediaType } = part as Record<string, unknown>;
  const isPicture = type === 'image' || (type === 'file' && String(mediaType).startsWith('image/'));
  const content = type === 'image' ? image : data;
  if (!isPicture || !(typeof content === 'string' || content instanceof Uint8Array)) return null;
  return { id: createHash('sha1').update(content).digest('hex'), size: content.length };
}

const holdsPdf = ({ content }: ModelMessage): boolean =>
  typeof content !== 'string' &&
  content.some((part) => part.type === 'file' && part.mediaType === 'application/pdf');

const getPictures = ({ content }: ModelMessage): Picture[] =>
  typeof content === 'string' ? [] : content.flatMap((part) => getPicture(part) ?? []);

/**
 * Matches errors about earlier tool calls, such as a missing result. These are not caused by a
 * tool definition.
 */
const historyPattern = /tool.?(result|call.?id|use.?id)|tool_calls|role\W{1,4}tool/i;
const effortPattern = /\beffort\b|reasoning.?effort|thinking.?(level|budget)/i;
const toolsPattern = /\btools?\b|\bfunctions?\b|function.?declaration/i;
const picturesPattern = /image|picture|vision|multimodal|content.?part/i;
const pdfsPattern = /\b(pdfs?|documents?|files?)\b/i;
/**
 * Matches errors about a single picture, such as its size or format. Other errors concern all
 * pictures.
 */
const singlePicturePattern =
  /too (large|big)|exceed|dimension|process (the |this )?image|(invalid|unsupported|corrupt\w*) image|valid image|decod|bytes/i;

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
  private readonly pictures = new Set<string>();

  constructor(
    private readonly limits: LearnedLimits,
    private readonly now: () => number,
    /** The unsupported features that the server itself lists. */
    private readonly listed: ModelAbility[] = [],
  ) {}

  supports(ability: ModelAbility): boolean {
    return ![...this.listed, ...(this.limits.lacks ?? [])].includes(ability);
  }

  /**
   * Finds out which part of the request an error is about and omits it from now on. Returns a
   * notice for the user, or null if omitting something would not help.
   */
  learnFromError(error: unknown, { effort, tools, messages }: SentRequest): Notice | null {
    if (!APICallError.isInstance(error) || isContextTooLong(error)) return null;
    const { statusCode: status = 500, message, responseBody } = error;
    if (status >= 500 || [401, 402, 429].includes(status)) return null;
    const reason = `${message} ${responseBody}`.slice(0, MAX_REASON_LENGTH);
    if (effort && effortPattern.test(reason)) return this.omitFeature('effort');
    const names = Object.keys(tools);
    if (names.length > 0 && toolsPattern.test(reason) && !historyPattern.test(reason)) {
      return this.omitTools(findNamedTools(reason, names), tools);
    }
    if (pdfsPattern.test(reason) && messages.some(holdsPdf)) return this.omitFeature('pdfs');
    const latest = messages.map(getPictures).findLast((pictures) => pictures.length > 0);
    return latest && picturesPattern.test(reason) ? this.omitPicture(reason, latest) : null;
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
    if (!this.supports('tools')) return {};
    return Object.fromEntries(
      Object.entries(tools).filter(([name]) => !this.isRefused(name, tools)),
    );
  }

  /** Returns the messages without the rejected pictures. */
  withoutPictures(messages: ModelMessage[]): ModelMessage[] {
    if (this.pictures.size === 0) return messages;
    const isRefused = (part: object) => this.pictures.has(getPicture(part)?.id ?? '');
    const note = { type: 'text' as const, text: '[A picture that you cannot be shown]' };
    return messages.map((message) =>
      message.role === 'user' && typeof message.content !== 'string'
        ? { ...message, content: message.content.map((part) => (isRefused(part) ? note : part)) }
        : message,
    );
  }

  private isRefused(name: string, tools: ToolSet): boolean {
    const [tool, refused] = [tools[name], this.limits.tools?.[name]];
    return tool !== undefined && refused !== undefined && refused === hashTool(tool);
  }

  private omitFeature(ability: ModelAbility): Notice {
    const lacks = [...(this.limits.lacks ?? []), ability];
    recordRefusal(this.limits, { lacks }, this.now());
    return notices[ability];
  }

  private omitTools(named: string[], tools: ToolSet): Notice {
    if (named.length === 0) return this.omitFeature('tools');
    const refused = named.flatMap((name) => {
      const tool = tools[name];
      return tool ? [[name, hashTool(tool)]] : [];
    });
    this.limits.tools = { ...this.limits.tools, ...Object.fromEntries(refused) };
    return makeToolsNotice(named);
  }

  /**
   * Only the latest pictures can be the cause, because the server has accepted the earlier ones.
   */
  private omitPicture(reason: string, latest: Picture[]): Notice {
    const [largest] = latest.toSorted((one, other) => other.size - one.size);
    if (!largest || !singlePicturePattern.test(reason)) return this.omitFeature('pictures');
    this.pictures.add(largest.id);
    return { text: "The provider does not accept one of the pictures, so I'll answer without it." };
  }
}
