import { createServer, type Server, type Socket } from 'node:net';

type LineHandler = (line: string, socket: Socket) => string | undefined;

const messageHeaders = [
  'From: =?utf-8?q?Otto?= <otto@example.org>',
  'Subject: The beans',
  'Content-Type: text/plain; charset=utf-8',
  'Content-Transfer-Encoding: quoted-printable',
];
interface TestMessage {
  type: 'PLAIN' | 'HTML';
  /** In quoted-printable encoding. */
  content: string;
  date?: string;
}
const formatEnvelope = ({ date = 'Wed, 23 Dec 2026 10:00:00 +0000' }: TestMessage) =>
  `("${date}" "The beans" (("Otto" NIL "otto" "example.org")) NIL NIL NIL NIL NIL NIL "<1@example.org>")`;
const formatStructure = ({ type, content }: TestMessage) =>
  `("TEXT" "${type}" ("CHARSET" "utf-8") NIL NIL "QUOTED-PRINTABLE" ${content.length} 1)`;
const literal = (text: string) => `{${text.length}}\r\n${text}`;

const FIRST_UID = 7;

function answerFetch(command: string, message: TestMessage): string {
  const uid = Number(/FETCH (\d+)/.exec(command)?.[1] ?? FIRST_UID);
  const head = `${messageHeaders.join('\r\n')}\r\n\r\n`;
  const items = [
    `UID ${uid}`,
    /\bFLAGS/.test(command) && 'FLAGS ()',
    /ENVELOPE/.test(command) && `ENVELOPE ${formatEnvelope(message)}`,
    /BODYSTRUCTURE/.test(command) && `BODYSTRUCTURE ${formatStructure(message)}`,
    /\[HEADER\]/.test(command) && `BODY[HEADER] ${literal(head)}`,
    /\[1\.MIME\]/.test(command) && `BODY[1.MIME] ${literal(head)}`,
    /\[(1|TEXT)\]/.test(command) &&
      `BODY${/\[(1|TEXT)\]/.exec(command)?.[0]}${/<0/.test(command) ? '<0>' : ''} ${literal(message.content)}`,
  ];
  return `* ${uid - FIRST_UID + 1} FETCH (${items.filter(Boolean).join(' ')})`;
}

/**
 * Answers an IMAP SEARCH command: a search for "tulips" finds nothing, any other finds all
 * messages.
 */
function answerSearch(command: string, count: number): string {
  if (/tulips/.test(command)) return '* SEARCH';
  const [, from = 0, to = Number.POSITIVE_INFINITY] = /UID (\d+):(\d+)/.exec(command) ?? [];
  const uids = Array.from({ length: count }, (_, index) => FIRST_UID + index);
  return `* SEARCH ${uids.filter((uid) => uid >= Number(from) && uid <= Number(to)).join(' ')}`;
}

const createImapHandler =
  (password: string, count: () => number, getMessage: () => TestMessage): LineHandler =>
  (line, socket) => {
    const [tag = '*', command = ''] = line.split(' ');
    const done = `${tag} OK done`;
    switch (command.toUpperCase()) {
      case 'CAPABILITY':
        return `* CAPABILITY IMAP4rev1\r\n${done}`;
      case 'LOGIN':
        return line.endsWith(` "${password}"`)
          ? done
          : `${tag} NO [AUTHENTICATIONFAILED] Invalid credentials`;
      case 'EXAMINE':
        return `* ${count()} EXISTS\r\n* OK [UIDVALIDITY 1]\r\n* OK [UIDNEXT ${FIRST_UID + count()}]\r\n${tag} OK [READ-ONLY] done`;
      case 'UID':
        if (/ SEARCH /.test(line)) return `${answerSearch(line, count())}\r\n${done}`;
        return `${answerFetch(line, getMessage())}\r\n${done}`;
      case 'LOGOUT':
        socket.end(`* BYE\r\n${done}\r\n`);
        return undefined;
      default:
        return done;
    }
  };

const createSmtpHandler =
  (password: string): LineHandler =>
  (line, socket) => {
    const [command = '', , secret = ''] = line.split(' ');
    switch (command.toUpperCase()) {
      case 'EHLO':
        return '250-localhost\r\n250 AUTH PLAIN';
      case 'AUTH':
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
  readonly receivedLines: string[] = [];
  messageCount = 1;
  message: TestMessage = { type: 'PLAIN', content: 'They are gr=C3=BCn.' };
  private readonly sockets = new Set<Socket>();
  private readonly imap: Server;
  private readonly smtp: Server;

  constructor(password: string) {
    this.imap = this.serve(
      '* OK ready',
      createImapHandler(
        password,
        () => this.messageCount,
        () => this.message,
      ),
    );
    this.smtp = this.serve('220 ready', createSmtpHandler(password));
  }

  async start(): Promise<void> {
    for (const server of [this.imap, this.smtp]) {
      await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    }
  }

  get ports(): { imap: number; smtp: number } {
    const portOf = (server: Server) => (server.address() as { port: number }).port;
    return { imap: portOf(this.imap), smtp: portOf(this.smtp) };
  }

  stop(): void {
    for (const socket of this.sockets) socket.destroy();
    this.imap.close();
    this.smtp.close();
  }

  private serve(greeting: string, handleLine: LineHandler): Server {
    return createServer((socket) => {
      this.sockets.add(socket);
      socket.on('error', () => {});
      socket.write(`${greeting}\r\n`);
      let rest = '';
      socket.on('data', (piece) => {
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
