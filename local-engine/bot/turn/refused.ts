import { createHash } from 'node:crypto';
import { APICallError, type ModelMessage, type ToolSet } from 'ai';
import { asFields } from '../../base/http/input';
import { hashOf } from '../../base/ids';
import type { TextValues } from '../../base/words/language';
import { isTooLong } from '../../reach/models/failures';
import type { Ability } from '../../reach/models/modelServer';
import { type Measured, noteRefusal } from './measured';

/** What a request held that a server may refuse. */
interface Sent {
  effort: string | undefined;
  tools: ToolSet;
  messages: ModelMessage[];
}

interface Notice {
  text: string;
  values?: TextValues;
}

const notices: Record<Ability, Notice> = {
  effort: {
    text: 'This model does not know the chosen effort, so it thinks as it is used to.',
  },
  tools: { text: 'This model cannot use tools, so it answers without them.' },
  pictures: { text: 'This model cannot see pictures, so it answers without them.' },
  pdfs: {
    text: 'The provider cannot open a PDF here, so I go by the text of these files.',
  },
};

const sayTools = (names: string[]): Notice => ({
  text: 'The provider does not take these tools, so I work without them: {tools}.',
  values: { tools: names.slice(0, 5).join(', ') + (names.length > 5 ? ' …' : '') },
});

interface Picture {
  id: string;
  size: number;
}

function pictureIn(part: object): Picture | null {
  const { type, image, data, mediaType } = part as Record<string, unknown>;
  const isPicture = type === 'image' || (type === 'file' && String(mediaType).startsWith('image/'));
  const content = type === 'image' ? image : data;
  if (!isPicture || !(typeof content === 'string' || content instanceof Uint8Array)) return null;
  return { id: createHash('sha1').update(content).digest('hex'), size: content.length };
}

const holdsPdf = ({ content }: ModelMessage): boolean =>
  typeof content !== 'string' &&
  content.some((part) => part.type === 'file' && part.mediaType === 'application/pdf');

const picturesIn = ({ content }: ModelMessage): Picture[] =>
  typeof content === 'string' ? [] : content.flatMap((part) => pictureIn(part) ?? []);

/** About what was said before, where a call without its result is at fault and no tool. */
const aboutHistory = /tool.?(result|call.?id|use.?id)|tool_calls|role\W{1,4}tool/i;
const aboutEffort = /\beffort\b|reasoning.?effort|thinking.?(level|budget)/i;
const aboutTools = /\btools?\b|\bfunctions?\b|function.?declaration/i;
const aboutPictures = /image|picture|vision|multimodal|content.?part/i;
const aboutPdfs = /\b(pdfs?|documents?|files?)\b/i;
/** About one of them, by its size or its content; other words are about all that are sent. */
const aboutPicture =
  /too (large|big)|exceed|dimension|process (the |this )?image|(invalid|unsupported|corrupt\w*) image|valid image|decod|bytes/i;

/** The tools that a refusal names, by their place in the list or by their name. */
export function toolsNamedIn(reason: string, tools: string[]): string[] {
  const [, place] =
    /function_declarations\W(\d+)/.exec(reason) ?? /tools\W{1,2}(\d+)/.exec(reason) ?? [];
  const listed = place && tools[Number(place)];
  if (listed) return [listed];
  const [, most] = /tools.*maximum length (\d+)/is.exec(reason) ?? [];
  if (most) return tools.slice(Number(most));
  const quoted = new Set(reason.match(/(?<![\w-])[\w-]+(?=\\?['"`’”])/g));
  return tools.filter((name) => quoted.has(name));
}

const descriptionOf = ({ description = '', inputSchema }: ToolSet[string]): string =>
  hashOf(description + JSON.stringify(asFields(inputSchema).jsonSchema));

/** Some servers repeat the whole request behind it. */
const LONGEST_REASON = 10_000;

/** What a model is asked without, because its server has refused it. Many say only then what they do
 * not take, and next time it is known. */
export class Refused {
  private readonly pictures = new Set<string>();

  constructor(
    private readonly measured: Measured,
    private readonly now: () => number,
    /** What its server does not take, as it says itself. */
    private readonly listed: Ability[] = [],
  ) {}

  takes(ability: Ability): boolean {
    return ![...this.listed, ...(this.measured.lacks ?? [])].includes(ability);
  }

  /** Notes what an error refuses, as little as it allows, and gives the words for the user. Nothing
   * when no request without it would do better. */
  learn(error: unknown, { effort, tools, messages }: Sent): Notice | null {
    if (!APICallError.isInstance(error) || isTooLong(error)) return null;
    const { statusCode: status = 500, message, responseBody } = error;
    if (status >= 500 || [401, 402, 429].includes(status)) return null;
    const reason = `${message} ${responseBody}`.slice(0, LONGEST_REASON);
    if (effort && aboutEffort.test(reason)) return this.leave('effort');
    const names = Object.keys(tools);
    if (names.length > 0 && aboutTools.test(reason) && !aboutHistory.test(reason)) {
      return this.leaveTools(toolsNamedIn(reason, names), tools);
    }
    if (aboutPdfs.test(reason) && messages.some(holdsPdf)) return this.leave('pdfs');
    const latest = messages.map(picturesIn).findLast((pictures) => pictures.length > 0);
    return latest && aboutPictures.test(reason) ? this.leavePictures(reason, latest) : null;
  }

  /** What the user should know of a request that leaves out what was refused before. */
  remind(effort: string | undefined, tools: ToolSet): Notice[] {
    const left = Object.keys(tools).filter((name) => this.isRefused(name, tools));
    return [
      ...(effort && !this.takes('effort') ? [notices.effort] : []),
      ...(this.takes('tools') ? [] : [notices.tools]),
      ...(this.takes('tools') && left.length > 0 ? [sayTools(left)] : []),
    ];
  }

  /** The tools of a request without those that were refused. */
  withoutTools(tools: ToolSet): ToolSet {
    if (!this.takes('tools')) return {};
    return Object.fromEntries(
      Object.entries(tools).filter(([name]) => !this.isRefused(name, tools)),
    );
  }

  /** The conversation without the pictures that were refused. */
  withoutPictures(messages: ModelMessage[]): ModelMessage[] {
    if (this.pictures.size === 0) return messages;
    const isRefused = (part: object) => this.pictures.has(pictureIn(part)?.id ?? '');
    const note = { type: 'text' as const, text: '[A picture that you cannot be shown]' };
    return messages.map((message) =>
      message.role === 'user' && typeof message.content !== 'string'
        ? { ...message, content: message.content.map((part) => (isRefused(part) ? note : part)) }
        : message,
    );
  }

  private isRefused(name: string, tools: ToolSet): boolean {
    const [tool, refused] = [tools[name], this.measured.tools?.[name]];
    return tool !== undefined && refused !== undefined && refused === descriptionOf(tool);
  }

  private leave(ability: Ability): Notice {
    const lacks = [...(this.measured.lacks ?? []), ability];
    noteRefusal(this.measured, { lacks }, this.now());
    return notices[ability];
  }

  private leaveTools(named: string[], tools: ToolSet): Notice {
    if (named.length === 0) return this.leave('tools');
    const refused = named.flatMap((name) => {
      const tool = tools[name];
      return tool ? [[name, descriptionOf(tool)]] : [];
    });
    this.measured.tools = { ...this.measured.tools, ...Object.fromEntries(refused) };
    return sayTools(named);
  }

  /** The one that is refused came last: those before it were taken. */
  private leavePictures(reason: string, latest: Picture[]): Notice {
    const [largest] = latest.toSorted((one, other) => other.size - one.size);
    if (!largest || !aboutPicture.test(reason)) return this.leave('pictures');
    this.pictures.add(largest.id);
    return { text: 'The provider does not take one of the pictures, so I answer without it.' };
  }
}
