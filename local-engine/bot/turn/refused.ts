import { createHash } from 'node:crypto';
import { APICallError, type ModelMessage, type ToolSet } from 'ai';
import type { TextValues } from '../../base/words/language';
import { isTooLong } from '../../reach/models/failures';

/** What a request held that a server may refuse. */
interface Sent {
  effort: string | undefined;
  tools: string[];
  messages: ModelMessage[];
}

interface Notice {
  text: string;
  values?: TextValues;
}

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
  const quoted = new Set(reason.match(/[\w-]+(?=\\?['"`’”])/g));
  return tools.filter((name) => quoted.has(name));
}

/** What a model is asked without, because its server has refused it. Many say only then what they do
 * not take. */
export class Refused {
  takesEffort = true;
  takesTools = true;
  takesPictures = true;
  takesPdfs = true;
  private readonly tools = new Set<string>();
  private readonly pictures = new Set<string>();

  /** Notes what an error refuses, as little as it allows, and gives the words for the user. Nothing
   * when no request without it would do better. */
  learn(error: unknown, { effort, tools, messages }: Sent): Notice | null {
    if (!APICallError.isInstance(error) || isTooLong(error)) return null;
    const { statusCode: status = 500, message, responseBody } = error;
    if (status >= 500 || [401, 402, 429].includes(status)) return null;
    const reason = `${message} ${responseBody}`;
    if (effort && /reasoning.?effort/i.test(reason)) {
      this.takesEffort = false;
      return { text: 'This model does not know the chosen effort, so it thinks as it is used to.' };
    }
    if (tools.length > 0 && aboutTools.test(reason) && !aboutHistory.test(reason)) {
      return this.leaveTools(toolsNamedIn(reason, tools));
    }
    if (aboutPdfs.test(reason) && messages.some(holdsPdf)) {
      this.takesPdfs = false;
      return { text: 'The provider cannot open a PDF here, so I go by the text of these files.' };
    }
    const latest = messages.map(picturesIn).findLast((pictures) => pictures.length > 0);
    return latest && aboutPictures.test(reason) ? this.leavePictures(reason, latest) : null;
  }

  /** The tools of a request without those that were refused. */
  withoutTools(tools: ToolSet): ToolSet {
    if (!this.takesTools) return {};
    return Object.fromEntries(Object.entries(tools).filter(([name]) => !this.tools.has(name)));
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

  private leaveTools(named: string[]): Notice {
    if (named.length === 0) {
      this.takesTools = false;
      return { text: 'This model cannot use tools, so it answers without them.' };
    }
    for (const name of named) this.tools.add(name);
    const tools = named.slice(0, 5).join(', ') + (named.length > 5 ? ' …' : '');
    return {
      text: 'The provider does not take these tools, so I work without them: {tools}.',
      values: { tools },
    };
  }

  /** The one that is refused came last: those before it were taken. */
  private leavePictures(reason: string, latest: Picture[]): Notice {
    const [largest] = latest.toSorted((one, other) => other.size - one.size);
    if (largest && aboutPicture.test(reason)) {
      this.pictures.add(largest.id);
      return { text: 'The provider does not take one of the pictures, so I answer without it.' };
    }
    this.takesPictures = false;
    return { text: 'This model cannot see pictures, so it answers without them.' };
  }
}
