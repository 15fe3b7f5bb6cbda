import type { Asked } from './testModel';

type Message = Asked['messages'][number];

/** What makers refuse beyond a conversation that makes no sense. */
export interface Rules {
  /** How many tokens fit into a request. */
  window?: number;
  /** How many characters a picture may take on its way. */
  picture?: number;
  /** A call comes back together with the thought that led to it. */
  keepsThoughts?: boolean;
}

const partsOf = ({ content }: Message): Record<string, unknown>[] =>
  Array.isArray(content) ? content : typeof content === 'string' ? [{ text: content }] : [];

const textOf = (message: Message): string =>
  partsOf(message)
    .map(({ text }) => (typeof text === 'string' ? text : ''))
    .join('');

const picturesOf = (message: Message): string[] =>
  partsOf(message).flatMap(({ image_url: image }) => (image as { url?: string })?.url ?? []);

/** As makers count: a usual word is one token, a long one several, an id falls apart. */
export const countReally = (text: string): number =>
  (text.match(/\p{Script=Latin}{1,7}|\p{L}{1,4}|\d{1,3}|[^\s\p{L}\d]/gu) ?? []).length;

export const countAsked = ({ messages, tools }: Asked): number =>
  countReally(messages.map(textOf).join(' ') + JSON.stringify(tools ?? '')) +
  messages.flatMap(picturesOf).length * 1000;

const isObject = (text: string): boolean => {
  try {
    return JSON.parse(text)?.constructor === Object;
  } catch {
    return false;
  }
};

/** Whether the speakers take turns, and every call is answered at once. */
function findDisorder(messages: Message[]): string | null {
  const talk = messages.filter(({ role }) => role !== 'system');
  if (talk[0]?.role !== 'user') return 'messages: the first one must be of the user';
  if (talk.at(-1)?.role === 'assistant') return 'The conversation must end with a user message.';
  const known = new Set<string>();
  let open: string[] = [];
  for (const [index, { role, tool_calls: calls = [], tool_call_id: id = '' }] of talk.entries()) {
    const place = `messages.${index}`;
    if (role === 'tool') {
      if (!open.includes(id)) return `${place}: unexpected tool_call_id ${id}`;
      open = open.filter((one) => one !== id);
      continue;
    }
    if (open.length > 0) return `${place}: tool_calls without results: ${open}`;
    if (role === talk[index - 1]?.role) return `${place}: two messages of the ${role} in a row`;
    for (const call of calls) {
      if (known.has(call.id)) return `${place}: tool_calls ids must be unique`;
      if (!isObject(call.function.arguments)) return `${place}: arguments must be an object`;
      known.add(call.id);
    }
    open = calls.map((call) => call.id);
  }
  return null;
}

/** Why a strict maker does not answer; null for a request that it takes. */
export function findFault(asked: Asked, rules: Rules): string | null {
  const { messages } = asked;
  const { window = Number.POSITIVE_INFINITY, picture = Number.POSITIVE_INFINITY } = rules;
  const disorder = findDisorder(messages);
  if (disorder) return disorder;
  const said = messages.filter(({ role }) => role !== 'tool');
  const empty = said.find((one) => !one.tool_calls && !textOf(one).trim() && !picturesOf(one)[0]);
  if (empty) return 'messages: text content blocks must be non-empty';
  const tokens = countAsked(asked);
  if (tokens > window) {
    return `This model's maximum context length is ${window} tokens. Your messages have ${tokens}.`;
  }
  const large = messages.flatMap(picturesOf).find(({ length }) => length > picture);
  if (large) return `image exceeds the maximum of ${picture} bytes: ${large.length} bytes`;
  const isBare = (one: Message) => one.tool_calls && !one.reasoning_content;
  if (rules.keepsThoughts && messages.some(isBare)) {
    return 'The reasoning_content in the thinking mode must be passed back to the API.';
  }
  return null;
}
