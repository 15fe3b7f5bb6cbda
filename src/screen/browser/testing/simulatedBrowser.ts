/** An open event stream to a viewer. */
export interface SimulatedStream {
  address: URL;
  sendEvent(event: string, data?: object): void;
  /** Sends raw bytes, which may end anywhere in an event. */
  send(bytes: Uint8Array | string): void;
  end(): void;
  isOpen: boolean;
}

type SentAction = Record<string, unknown>;
interface SimulatedResponse {
  status: number;
  body?: object;
}

const json = ({ status, body = {} }: SimulatedResponse) =>
  new Response(JSON.stringify(body), {
    status,
    headers: { 'content-type': 'application/json' },
  });

/** Rejects when the caller aborts the request. */
const rejectOnAbort = (signal?: AbortSignal | null) =>
  new Promise<never>((_, reject) => {
    signal?.addEventListener('abort', () => reject(signal.reason), { once: true });
  });

/**
 * Simulates the engine's endpoints for a bot's browser. `lines` holds the opened event streams,
 * `sent` the actions of the viewer.
 */
export function simulateBrowser() {
  const lines: SimulatedStream[] = [];
  const sent: SentAction[] = [];
  const uploads: { address: string; names: string[] }[] = [];
  /** The error responses to the next streams. Null accepts a stream. */
  const refusals: (SimulatedResponse | null)[] = [];
  const browser = {
    ...{ lines, sent, uploads, refusals },
    line: () => lines.at(-1) as SimulatedStream,
    /** The response to an action. A promise that never settles simulates a lost response. */
    respond: (_: SentAction): SimulatedResponse | Promise<SimulatedResponse> => ({ status: 200 }),
    uploadStatus: 200 as number | Promise<number>,
    /** The types of the sent actions, without frame acknowledgements. */
    steps: () => sent.filter(({ type }) => type !== 'ack').map(({ type }) => type),
    fetch: (async (path: string, init: RequestInit = {}) => {
      const address = new URL(path, 'http://engine');
      if (address.pathname.endsWith('/live')) return openStream(address, init);
      if (address.pathname.endsWith('/upload')) {
        const files = (init.body as FormData).getAll('file') as File[];
        uploads.push({ address: path, names: files.map(({ name }) => name) });
        return json({ status: await browser.uploadStatus });
      }
      const action = JSON.parse(init.body as string) as SentAction;
      sent.push(action);
      return json(await Promise.race([browser.respond(action), rejectOnAbort(init.signal)]));
    }) as typeof fetch,
  };

  function openStream(address: URL, { signal }: RequestInit): Response {
    const refusal = refusals.shift();
    if (refusal) return json(refusal);
    let pipe!: ReadableStreamDefaultController<Uint8Array>;
    const body = new ReadableStream<Uint8Array>({
      start(controller) {
        pipe = controller;
      },
    });
    const encoder = new TextEncoder();
    const line: SimulatedStream = {
      address,
      isOpen: true,
      send: (bytes) => pipe.enqueue(typeof bytes === 'string' ? encoder.encode(bytes) : bytes),
      sendEvent: (event, data = {}) =>
        line.send(`event: ${event}\ndata: ${JSON.stringify(data)}\n\n`),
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
  return browser;
}
