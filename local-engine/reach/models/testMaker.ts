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
  /** It refuses thoughts that it has not sealed itself. */
  sealsThoughts?: boolean;
  /** Every answer comes back with a thought, be it an empty one. */
  thinksAlways?: boolean;
  /** A text without a picture is no list of parts. */
  plainText?: boolean;
  /** The assistant speaks between the result of a tool and the user. */
  answersResults?: boolean;
  /** The fields that a message and a request may have. */
  fields?: RegExp;
  callIds?: RegExp;
  efforts?: string[];
  tools?: ToolRules;
  /** Where alone its models take tools. */
  toolsAt?: string;
  /** How many marks for its memory a request may have. */
  marks?: number;
}

interface ToolRules {
  most?: number;
  /** How long a description may be. */
  description?: number;
  /** A list says what it holds, if need be with the type. */
  items?: boolean | 'typed';
  /** A schema is one object, and no choice of several. */
  plain?: boolean;
}

const MB = 1024 * 1024;

/** What the makers of today refuse, by what people have read who met it. */
export const makers = {
  openai: {
    toolsAt: '/responses',
    sealsThoughts: true,
    efforts: ['low', 'medium', 'high', 'xhigh', 'max'],
    tools: { most: 128, description: 1024, items: true, plain: true },
  },
  anthropic: {
    picture: 5 * MB,
    sealsThoughts: true,
    marks: 4,
    efforts: ['low', 'medium', 'high', 'max'],
    tools: { plain: true },
  },
  google: {
    sealsThoughts: true,
    efforts: ['low', 'medium', 'high'],
    tools: { items: 'typed' },
  },
  mistral: {
    answersResults: true,
    callIds: /^[a-zA-Z0-9]{9}$/,
    fields: /^(role|content|tool_calls|tool_call_id|name|model|messages|tools|tool_choice|stream)$/,
    efforts: [],
  },
  deepseek: { thinksAlways: true, plainText: true, efforts: ['low', 'high', 'max'] },
  /** A program at home that puts the conversation into the pattern of its model. */
  local: { plainText: true, answersResults: true, window: 16_000, efforts: [] },
  /** What all others have in common. */
  plain: { plainText: true },
} satisfies Record<string, Rules>;

export type Maker = keyof typeof makers;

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

type Schema = Record<string, unknown>;

const schemasIn = (value: unknown): Schema[] =>
  typeof value === 'object' && value !== null
    ? [value as Schema, ...Object.values(value).flatMap(schemasIn)]
    : [];

function findWrongTool({ tools = [] }: Asked, rules: ToolRules): string | null {
  const { most = 1000, description: longest = 100_000 } = rules;
  if (tools.length > most) return `Invalid 'tools': array too long, maximum length ${most}`;
  for (const [index, { function: tool }] of tools.entries()) {
    const { name, description = '', parameters, input_schema: other } = tool as Schema;
    const schema = (parameters ?? other ?? {}) as Schema;
    const of = `Invalid schema for function '${name}'`;
    if (!/^[a-zA-Z_][\w-]{0,63}$/.test(String(name))) return `Invalid 'tools[${index}].name'`;
    if (String(description).length > longest) {
      return `Invalid 'tools[${index}].description': string too long, maximum length ${longest}`;
    }
    const isChoice = 'anyOf' in schema || 'oneOf' in schema || 'allOf' in schema;
    if (rules.plain && isChoice) return `${of}: no anyOf, oneOf or allOf at the top level`;
    const isBare = (items: unknown) =>
      !items || (rules.items === 'typed' && !('type' in (items as Schema)));
    const bare = schemasIn(schema).find(({ type, items }) => type === 'array' && isBare(items));
    if (rules.items && bare) return `${of}: array schema missing items`;
  }
  return null;
}

/** What it dislikes in a message of its own assistant. */
function findWrongThought(messages: Message[], rules: Rules): string | null {
  for (const { role, tool_calls: calls, reasoning_content: thought } of messages) {
    if (role !== 'assistant') continue;
    const isMissing = rules.thinksAlways ? thought === undefined : calls && !thought;
    if ((rules.keepsThoughts || rules.thinksAlways) && isMissing) {
      return 'The `reasoning_content` in the thinking mode must be passed back to the API.';
    }
    const isForeign = thought && !/^(sealed:|skip_thought_signature_validator)/.test(thought);
    if (rules.sealsThoughts && isForeign) return 'The encrypted content could not be verified.';
  }
  return null;
}

function findWrongShape({ messages, ...body }: Asked, rules: Rules): string | null {
  const { fields, callIds } = rules;
  const names = [body, ...messages].flatMap(Object.keys);
  const extra = fields && names.find((name) => !fields.test(name));
  if (extra) return `Extra inputs are not permitted: ${extra}`;
  for (const [index, message] of messages.entries()) {
    const { role, content, tool_calls: calls = [] } = message;
    const isList = Array.isArray(content) && picturesOf(message).length === 0;
    if (rules.plainText && isList) return `messages[${index}].content: expected a string`;
    if (rules.answersResults && role === 'user' && messages[index - 1]?.role === 'tool') {
      return "Unexpected role 'user' after role 'tool'";
    }
    const wrong = callIds && calls.find(({ id }) => !callIds.test(id));
    if (wrong) return `Tool call id was ${wrong.id} but must be a-z, A-Z, 0-9, with a length of 9.`;
  }
  return null;
}

/** Why a strict maker does not answer; null for a request that it takes. */
export function findFault(asked: Asked, rules: Rules, path = '', text = ''): string | null {
  const { messages, tools, reasoning_effort: effort } = asked;
  const { window = Number.POSITIVE_INFINITY, picture = Number.POSITIVE_INFINITY } = rules;
  if (rules.toolsAt && tools && !path.endsWith(rules.toolsAt)) {
    return `Function tools are not supported with this model here. Use ${rules.toolsAt} instead.`;
  }
  const wrong =
    findDisorder(messages) ??
    findWrongShape(asked, rules) ??
    findWrongTool(asked, rules.tools ?? {}) ??
    findWrongThought(messages, rules);
  if (wrong) return wrong;
  const said = messages.filter(({ role }) => role !== 'tool');
  const empty = said.find((one) => !one.tool_calls && !textOf(one).trim() && !picturesOf(one)[0]);
  if (empty) return 'messages: text content blocks must be non-empty';
  const tokens = countAsked(asked);
  if (tokens > window) {
    return `This model's maximum context length is ${window} tokens. Your messages have ${tokens}.`;
  }
  const large = messages.flatMap(picturesOf).find(({ length }) => length > picture);
  if (large) return `image exceeds the maximum of ${picture} bytes: ${large.length} bytes`;
  if (effort && rules.efforts && !rules.efforts.includes(effort)) {
    return `Unsupported value: reasoning_effort does not support '${effort}' with this model.`;
  }
  const marks = text.split('"cache_control"').length - 1;
  const { marks: most = marks } = rules;
  return marks > most ? `A maximum of ${most} blocks with cache_control may be provided.` : null;
}
