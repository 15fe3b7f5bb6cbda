export interface StreamEvent {
  event: string;
  data: string;
}

const MAX_BUFFER_LENGTH = 12_000_000;

function parseBlock(block: string): StreamEvent | null {
  let event = 'message';
  const data: string[] = [];
  for (const line of block.split('\n')) {
    const colon = line.indexOf(':');
    if (line === '' || colon === 0) continue;
    const name = colon === -1 ? line : line.slice(0, colon);
    const value = colon === -1 ? '' : line.slice(colon + 1).replace(/^ /, '');
    if (name === 'event') event = value;
    if (name === 'data') data.push(value);
  }
  return data.length > 0 ? { event, data: data.join('\n') } : null;
}

/**
 * Parses a stream of server-sent events in chunks. Each call returns the events that are
 * complete.
 */
export function createEventParser(): (piece: string) => StreamEvent[] {
  let buffer = '';
  return (piece) => {
    // The two characters of a Windows line break may arrive in different chunks.
    buffer = (buffer + piece).replaceAll('\r\n', '\n');
    if (buffer.length > MAX_BUFFER_LENGTH) {
      buffer = '';
      return [];
    }
    const blocks = buffer.split('\n\n');
    buffer = blocks.pop() ?? '';
    return blocks.map(parseBlock).filter((event) => event !== null);
  };
}
