/*
 * Simulates the two servers of a mailbox on 127.0.0.1. `serve` cuts the incoming bytes into lines,
 * records each one and hands it to the IMAP or SMTP handler, whose answer it writes back. The IMAP
 * handler looks at the fields of `TestMailServer` for each line, so a test can change messages,
 * password or failures while a connection is open. `start` has to finish before `ports` is read,
 * and `stop` ends the open connections too.
 */
import { createServer, type Server, type Socket } from 'node:net';

/**
 * Gets a line without its line break and returns the answer without the final one, which `serve`
 * adds. With undefined, `serve` writes nothing, because the handler has used the socket itself or
 * wants silence.
 */
type LineHandler = (line: string, socket: Socket) => string | undefined;

interface TestPart {
  type: 'PLAIN' | 'HTML';
  /** In quoted-printable encoding. */
  content: string;
  /** UTF-8 by default. Empty: the headers name none. */
  charset?: string;
  fileName?: string;
  /** What the headers name as the encoding. */
  encoding?: string;
}
interface TestMessage extends TestPart {
  date?: string;
  /** Null: the message has no subject. */
  subject?: string | null;
  /** Further parts after the first one. */
  others?: TestPart[];
}

/**
 * An empty `charset` makes the whole parameter vanish, so that the first header is just
 * `Content-Type: text/plain`.
 */
const getPartHeaders = ({ type, charset = 'utf-8', encoding = 'quoted-printable' }: TestPart) => [
  `Content-Type: text/${type.toLowerCase()}${charset && `; charset=${charset}`}`,
  `Content-Transfer-Encoding: ${encoding}`,
];
/**
 * IMAP fixes the order of these ten fields: date, subject, from, sender, reply-to, to, cc, bcc,
 * in-reply-to and message id. A missing one has to be `NIL`, or the later ones would shift.
 */
const formatEnvelope = ({
  date = 'Wed, 23 Dec 2026 10:00:00 +0000',
  subject = 'The beans',
}: TestMessage) =>
  `("${date}" ${subject === null ? 'NIL' : `"${subject}"`} (("Otto" NIL "otto" "example.org")) NIL NIL NIL NIL NIL NIL "<1@example.org>")`;
/**
 * The structure names quoted-printable whatever `encoding` says, since that field changes only the
 * headers. The size is the length of the encoded content, not of the decoded text.
 */
function formatPart({ type, content, charset = 'utf-8', fileName }: TestPart): string {
  const parameters = charset ? `("CHARSET" "${charset}")` : 'NIL';
  const disposition = fileName ? `("INLINE" ("FILENAME" "${fileName}"))` : 'NIL';
  return `("TEXT" "${type}" ${parameters} NIL NIL "QUOTED-PRINTABLE" ${content.length} 1 NIL ${disposition} NIL NIL)`;
}
/**
 * The message itself is the first part of a multipart structure, and `others` follow it.
 * `answerFetch` numbers the sections in the same order.
 */
const formatStructure = (message: TestMessage) =>
  message.others
    ? `(${[message, ...message.others].map(formatPart).join('')} "MIXED" ("BOUNDARY" "x") NIL NIL NIL)`
    : formatPart(message);
/**
 * IMAP announces a literal by its size in bytes. The string length equals that only for ASCII, so
 * content has to be encoded already.
 */
const literal = (text: string) => `{${text.length}}\r\n${text}`;

/**
 * Ids do not start at 1, so that they differ from the sequence numbers: the first message has the
 * id 7 and the number 1.
 */
const FIRST_UID = 7;

function answerFetch(command: string, { message: usual, messages }: TestMailServer): string {
  // Only the first number of the requested set counts, so each command is answered with a single
  // message.
  const uid = Number(/FETCH (\d+)/.exec(command)?.[1] ?? FIRST_UID);
  const message = messages[uid] ?? usual;
  const [, section = 'TEXT'] = /\[(\d+|TEXT)\]/.exec(command) ?? [];
  // Section 2 has the index 1, which is the first of `others`. For `TEXT` the index is NaN, which
  // finds nothing and leads back to the message itself.
  const part = [message, ...(message.others ?? [])][Number(section) - 1] ?? message;
  const head = `${getPartHeaders(part).join('\r\n')}\r\n\r\n`;
  // An item is answered only if the command asks for it; the others are false and are filtered out
  // below. A request for a range from byte 0 gets its `<0>` back, but with the whole content.
  const items = [
    `UID ${uid}`,
    /\bFLAGS/.test(command) && 'FLAGS ()',
    /ENVELOPE/.test(command) && `ENVELOPE ${formatEnvelope(message)}`,
    /BODYSTRUCTURE/.test(command) && `BODYSTRUCTURE ${formatStructure(message)}`,
    /\[HEADER\]/.test(command) && `BODY[HEADER] ${literal(head)}`,
    /\[\d+\.MIME\]/.test(command) && `BODY[${section}.MIME] ${literal(head)}`,
    /\[(\d+|TEXT)\]/.test(command) &&
      `BODY[${section}]${/<0/.test(command) ? '<0>' : ''} ${literal(part.content)}`,
  ];
  // The answer starts with the sequence number: the id 9 gives 9 - 7 + 1 = 3.
  return `* ${uid - FIRST_UID + 1} FETCH (${items.filter(Boolean).join(' ')})`;
}

/**
 * Answers an IMAP SEARCH command: a search for "tulips" finds nothing, any other finds all
 * messages.
 */
function answerSearch(command: string, count: number): string {
  if (/tulips/.test(command)) return '* SEARCH';
  // With three messages, the ids are 7, 8 and 9, and `UID 8:20` finds 8 and 9. Without a range of
  // two numbers, nothing is left out.
  const [, from = 0, to = Number.POSITIVE_INFINITY] = /UID (\d+):(\d+)/.exec(command) ?? [];
  const uids = Array.from({ length: count }, (_, index) => FIRST_UID + index);
  return `* SEARCH ${uids.filter((uid) => uid >= Number(from) && uid <= Number(to)).join(' ')}`;
}

const createImapHandler =
  (server: TestMailServer): LineHandler =>
  (line, socket) => {
    const { password, messageCount: count } = server;
    const [tag = '*', command = ''] = line.split(' ');
    const done = `${tag} OK done`;
    // Endless answers come before everything else, so they also replace the answer to a command
    // that `hangsAt` names.
    const endless = server.findEndlessAnswer(line);
    if (endless) return void server.sendWithoutEnd(socket, endless);
    // The untagged lines keep the connection busy, so a client that only waits for silence would
    // not give up. The tagged answer that completes the command never comes. The timer has to end
    // with the socket, or it would go on writing and keep the process alive.
    if (command.toUpperCase() === server.hangsAt) {
      const timer = setInterval(() => socket.write('* OK Still looking\r\n'), 50);
      socket.on('close', () => clearInterval(timer));
      return undefined;
    }
    switch (command.toUpperCase()) {
      case 'CAPABILITY':
        return `* CAPABILITY IMAP4rev1\r\n${done}`;
      case 'LOGIN':
        // `isTemporary` in `signInToMail.ts` knows the code `UNAVAILABLE`, so this refusal does
        // not count as a wrong password, unlike the one below.
        if (server.isDown) return `${tag} NO [UNAVAILABLE] Try again later`;
        // The password is expected as the last argument and in quotes. The space and the opening
        // quote ensure that the whole password is compared, not just its end.
        return line.endsWith(` "${password}"`)
          ? done
          : `${tag} NO [AUTHENTICATIONFAILED] Invalid credentials`;
      case 'EXAMINE':
        // The next id follows the last message: with two messages, 7 and 8 are taken and `UIDNEXT`
        // is 9.
        return `* ${count} EXISTS\r\n* OK [UIDVALIDITY 1]\r\n* OK [UIDNEXT ${FIRST_UID + count}]\r\n${tag} OK [READ-ONLY] done`;
      case 'UID':
        if (/ SEARCH /.test(line)) return `${answerSearch(line, count)}\r\n${done}`;
        return `${answerFetch(line, server)}\r\n${done}`;
      case 'LOGOUT':
        // `end` sends the last answer and closes the connection, so nothing may be written by
        // `serve` afterwards.
        socket.end(`* BYE\r\n${done}\r\n`);
        return undefined;
      default:
        return done;
    }
  };

/**
 * The password is fixed when the handler is created, whereas the IMAP handler reads the current
 * one from the server.
 */
const createSmtpHandler =
  (password: string): LineHandler =>
  (line, socket) => {
    const [command = '', , secret = ''] = line.split(' ');
    switch (command.toUpperCase()) {
      case 'EHLO':
        // The hyphen after the first 250 says that another line follows. `PLAIN` is the only
        // method on offer, so the client sends its credentials in the form that `AUTH` expects
        // below.
        return '250-localhost\r\n250 AUTH PLAIN';
      case 'AUTH':
        // The third word decodes to an optional identity, the user and the password, separated by
        // zero bytes. Including the zero byte in the comparison rules out a match with only the
        // end of a longer password.
        return Buffer.from(secret, 'base64').toString().endsWith(`\0${password}`)
          ? '235 Welcome'
          : '535 Invalid credentials';
      case 'QUIT':
        socket.end('221 Bye\r\n');
        return undefined;
      default:
        return '250 OK';
    }
  };

/** An IMAP and an SMTP server on free local ports, with just enough commands for the tests. */
export class TestMailServer {
  /**
   * Lines of both servers and of all connections, in the order in which they arrived.
   */
  readonly receivedLines: string[] = [];
  messageCount = 1;
  message: TestMessage = { type: 'PLAIN', content: 'They are gr=C3=BCn.' };
  /** Messages that are unlike the others, by their ids. */
  readonly messages: Record<number, TestMessage> = {};
  /** The server refuses every password for a while. */
  isDown = false;
  /** The server never completes this command, although it keeps sending something. */
  hangsAt?: 'LOGIN' | 'EXAMINE';
  /** Texts that the IMAP server repeats without end in response to a command, or as a `GREETING`. */
  readonly endlessAnswers: Record<string, string> = {};
  /** How much of its endless answers somebody has taken. */
  sentBytes = 0;
  private readonly sockets = new Set<Socket>();
  private readonly imap: Server;
  private readonly smtp: Server;

  constructor(public password: string) {
    this.imap = this.serve('* OK ready', createImapHandler(this));
    this.smtp = this.serve('220 ready', createSmtpHandler(password));
  }

  async start(): Promise<void> {
    for (const server of [this.imap, this.smtp]) {
      // Port 0 lets the system choose a free port, which is known only once the server listens.
      await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    }
  }

  get ports(): { imap: number; smtp: number } {
    const portOf = (server: Server) => (server.address() as { port: number }).port;
    return { imap: portOf(this.imap), smtp: portOf(this.smtp) };
  }

  closeConnections(): void {
    for (const socket of this.sockets) socket.destroy();
  }

  stop(): void {
    // `close` only stops new connections and waits for the open ones, so these have to be
    // destroyed.
    this.closeConnections();
    this.imap.close();
    this.smtp.close();
  }

  findEndlessAnswer(line: string): string | undefined {
    const commands = Object.keys(this.endlessAnswers);
    // The spaces mean that a command matches only between other words: `LOGIN` is found in `A1
    // LOGIN otto "x"`, but not at the end of a line. Case matters here, unlike in the handlers.
    return this.endlessAnswers[commands.find((one) => line.includes(` ${one} `)) ?? ''];
  }

  sendWithoutEnd(socket: Socket, text: string): void {
    // Short texts are repeated into one large chunk: 30 characters are repeated 3334 times, which
    // gives 100,020.
    const chunk = Buffer.from(text.repeat(Math.ceil(100_000 / text.length)));
    // The next chunk waits until the previous one has been written, so a client that stops reading
    // also stops the growth of `sentBytes`. A chunk is counted before it is written, so the sum
    // runs slightly ahead.
    const send = () => {
      this.sentBytes += chunk.length;
      if (!socket.destroyed) socket.write(chunk, send);
    };
    send();
  }

  private serve(greeting: string, handleLine: LineHandler): Server {
    return createServer((socket) => {
      this.sockets.add(socket);
      // Without a listener, a connection that the client resets would throw an uncaught error and
      // end the test process.
      socket.on('error', () => {});
      // This is looked up for each new connection, so it has to be set before the client connects.
      // It applies to both servers.
      const { GREETING: endlessGreeting } = this.endlessAnswers;
      if (endlessGreeting) this.sendWithoutEnd(socket, endlessGreeting);
      else socket.write(`${greeting}\r\n`);
      let rest = '';
      socket.on('data', (piece) => {
        // A piece can end in the middle of a line. After `A1 LOG`, `rest` keeps that text until
        // `IN` and the line break arrive in a later piece.
        const lines = (rest + piece).split('\r\n');
        rest = lines.pop() ?? '';
        for (const line of lines) {
          this.receivedLines.push(line);
          const response = handleLine(line, socket);
          if (response) socket.write(`${response}\r\n`);
        }
      });
    });
  }
}
