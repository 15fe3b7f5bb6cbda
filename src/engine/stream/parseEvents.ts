export interface StreamEvent {
  event: string;
  data: string;
}

const MOST_WAITING = 12_000_000;

function readBlock(block: string): StreamEvent | null {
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

/** Takes a stream of server events in pieces, and gives those that are complete. */
export function createEventParser(): (piece: string) => StreamEvent[] {
  let waiting = '';
  return (piece) => {
    // A line break of two characters may arrive in two pieces.
    waiting = (waiting + piece).replaceAll('\r\n', '\n');
    if (waiting.length > MOST_WAITING) {
      waiting = '';
      return [];
    }
    const blocks = waiting.split('\n\n');
    waiting = blocks.pop() ?? '';
    return blocks.map(readBlock).filter((event) => event !== null);
  };
}
