/** One line to a viewer, as the engine holds it. */
export interface PlayedLine {
  address: URL;
  say(event: string, data?: object): void;
  /** Bytes as they come, cut anywhere. */
  send(bytes: Uint8Array | string): void;
  end(): void;
  isOpen: boolean;
}

type Sent = Record<string, unknown>;
interface Reply {
  status: number;
  body?: object;
}

const json = ({ status, body = {} }: Reply) =>
  new Response(JSON.stringify(body), {
    status,
    headers: { 'content-type': 'application/json' },
  });

/** Rejects as soon as the caller breaks off. */
const brokenOff = (signal?: AbortSignal | null) =>
  new Promise<never>((_, reject) => {
    signal?.addEventListener('abort', () => reject(signal.reason), { once: true });
  });

/**
 * The engine's side of a bot's browser, played by a test: `lines` are the streams that were asked
 * for, `sent` is what the viewer has done.
 */
export function playBrowser() {
  const lines: PlayedLine[] = [];
  const sent: Sent[] = [];
  const uploads: { address: string; names: string[] }[] = [];
  /** How the next streams are refused; null lets one through. */
  const refusals: (Reply | null)[] = [];
  const played = {
    ...{ lines, sent, uploads, refusals },
    line: () => lines.at(-1) as PlayedLine,
    /** What an action is answered; a promise that never settles plays a lost answer. */
    answer: (_: Sent): Reply | Promise<Reply> => ({ status: 200 }),
    uploadStatus: 200,
    /** What was done, without the confirmations of pictures. */
    steps: () => sent.filter(({ type }) => type !== 'ack').map(({ type }) => type),
    fetch: (async (path: string, init: RequestInit = {}) => {
      const address = new URL(path, 'http://engine');
      if (address.pathname.endsWith('/live')) return openLine(address, init);
      if (address.pathname.endsWith('/upload')) {
        const files = (init.body as FormData).getAll('file') as File[];
        uploads.push({ address: path, names: files.map(({ name }) => name) });
        return json({ status: played.uploadStatus });
      }
      const action = JSON.parse(init.body as string) as Sent;
      sent.push(action);
      return json(await Promise.race([played.answer(action), brokenOff(init.signal)]));
    }) as typeof fetch,
  };

  function openLine(address: URL, { signal }: RequestInit): Response {
    const refusal = refusals.shift();
    if (refusal) return json(refusal);
    let pipe!: ReadableStreamDefaultController<Uint8Array>;
    const body = new ReadableStream<Uint8Array>({
      start(controller) {
        pipe = controller;
      },
    });
    const encoder = new TextEncoder();
    const line: PlayedLine = {
      address,
      isOpen: true,
      send: (bytes) => pipe.enqueue(typeof bytes === 'string' ? encoder.encode(bytes) : bytes),
      say: (event, data = {}) => line.send(`event: ${event}\ndata: ${JSON.stringify(data)}\n\n`),
      end() {
        if (line.isOpen) pipe.close();
        line.isOpen = false;
      },
    };
    signal?.addEventListener('abort', () => {
      if (line.isOpen) pipe.error(signal.reason);
      line.isOpen = false;
    });
    lines.push(line);
    return new Response(body, { headers: { 'content-type': 'text/event-stream' } });
  }
  return played;
}
