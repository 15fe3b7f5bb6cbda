import type { ModelRequest } from './testModel';

type Message = ModelRequest['messages'][number];

/** What a strict provider rejects, besides messages in the wrong order. */
export interface ProviderRules {
  /** Maximum number of tokens in a request. */
  window?: number;
  /** Maximum length of an image in base64. */
  picture?: number;
  /** A tool call must be sent back with the reasoning that led to it. */
  keepsThoughts?: boolean;
  /** Encrypted reasoning is accepted only from the provider itself. */
  sealsThoughts?: boolean;
  /** Every assistant message must have reasoning, even if it is empty. */
  thinksAlways?: boolean;
  /** Content without an image must be a string. */
  plainText?: boolean;
  /** An assistant message must separate a tool result from the next user message. */
  answersResults?: boolean;
  /** Names of the fields that a request and its messages may have. */
  fields?: RegExp;
  callIds?: RegExp;
  efforts?: string[];
  tools?: ToolRules;
  /** Requests with tools are accepted only at a URL path with this ending. */
  toolsAt?: string;
  /** Maximum number of `cache_control` markers in a request. */
  marks?: number;
}

interface ToolRules {
  most?: number;
  /** Maximum length of a description. */
  description?: number;
  /** An array schema must have `items`, and with 'typed' these must have a type. */
  items?: boolean | 'typed';
  /** The top level of a schema must not be `anyOf`, `oneOf` or `allOf`. */
  plain?: boolean;
}

const MB = 1024 * 1024;

/** What today's providers reject, according to errors that users have seen. */
export const providerRules = {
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
  /** A local program that puts the conversation into the chat template of its model. */
  local: { plainText: true, answersResults: true, window: 16_000, efforts: [] },
  /** What all other servers have in common. */
  plain: { plainText: true },
} satisfies Record<string, ProviderRules>;

export type RuledProvider = keyof typeof providerRules;

const partsOf = ({ content }: Message): Record<string, unknown>[] =>
  Array.isArray(content) ? content : typeof content === 'string' ? [{ text: content }] : [];

const textOf = (message: Message): string =>
  partsOf(message)
    .map(({ text }) => (typeof text === 'string' ? text : ''))
    .join('');

const picturesOf = (message: Message): string[] =>
  partsOf(message).flatMap(({ image_url: image }) => (image as { url?: string })?.url ?? []);

/**
 * Counts tokens as real tokenizers do: one for a common word, several for a long word, many for
 * an ID.
 */
export const countTokens = (text: string): number =>
  (text.match(/\p{Script=Latin}{1,7}|\p{L}{1,4}|\d{1,3}|[^\s\p{L}\d]/gu) ?? []).length;

export const countRequestTokens = ({ messages, tools }: ModelRequest): number =>
  countTokens(messages.map(textOf).join(' ') + JSON.stringify(tools ?? '')) +
  messages.flatMap(picturesOf).length * 1000;

const isObject = (text: string): boolean => {
  try {
    return JSON.parse(text)?.constructor === Object;
  } catch {
    return false;
  }
};

/** Checks that the roles alternate and that each tool call is followed by its result. */
function findWrongOrder(messages: Message[]): string | null {
  const conversation = messages.filter(({ role }) => role !== 'system');
  if (conversation[0]?.role !== 'user') return 'messages: the first one must be of the user';
  if (conversation.at(-1)?.role === 'assistant')
    return 'The conversation must end with a user message.';
  const known = new Set<string>();
  let open: string[] = [];
  for (const [
    index,
    { role, tool_calls: calls = [], tool_call_id: id = '' },
  ] of conversation.entries()) {
    const place = `messages.${index}`;
    if (role === 'tool') {
      if (!open.includes(id)) return `${place}: unexpected tool_call_id ${id}`;
      open = open.filter((one) => one !== id);
      continue;
    }
    if (open.length > 0) return `${place}: tool_calls without results: ${open}`;
    if (role === conversation[index - 1]?.role)
      return `${place}: two messages of the ${role} in a row`;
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

function findWrongTool({ tools = [] }: ModelRequest, rules: ToolRules): string | null {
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

/** Returns what is wrong with the reasoning in the assistant messages. */
function findWrongThought(messages: Message[], rules: ProviderRules): string | null {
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

function findWrongShape({ messages, ...body }: ModelRequest, rules: ProviderRules): string | null {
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

/** Returns why a strict provider rejects the request, or null if it accepts it. */
export function findRequestError(
  request: ModelRequest,
  rules: ProviderRules,
  path = '',
  text = '',
): string | null {
  const { messages, tools, reasoning_effort: effort } = request;
  const { window = Number.POSITIVE_INFINITY, picture = Number.POSITIVE_INFINITY } = rules;
  if (rules.toolsAt && tools && !path.endsWith(rules.toolsAt)) {
    return `Function tools are not supported with this model here. Use ${rules.toolsAt} instead.`;
  }
  const wrong =
    findWrongOrder(messages) ??
    findWrongShape(request, rules) ??
    findWrongTool(request, rules.tools ?? {}) ??
    findWrongThought(messages, rules);
  if (wrong) return wrong;
  const written = messages.filter(({ role }) => role !== 'tool');
  const empty = written.find(
    (one) => !one.tool_calls && !textOf(one).trim() && !picturesOf(one)[0],
  );
  if (empty) return 'messages: text content blocks must be non-empty';
  const tokens = countRequestTokens(request);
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
