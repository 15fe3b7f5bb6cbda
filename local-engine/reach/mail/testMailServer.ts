import { createServer, type Server, type Socket } from 'node:net';

/** Says what to answer to a line, or nothing. */
type Talk = (line: string, socket: Socket) => string | undefined;

const letter = [
  'From: =?utf-8?q?Otto?= <otto@example.org>',
  'Subject: The beans',
  'Content-Type: text/plain; charset=utf-8',
  'Content-Transfer-Encoding: quoted-printable',
];
interface Written {
  type: 'PLAIN' | 'HTML';
  /** As they travel. */
  words: string;
}
const envelope =
  '("Wed, 23 Dec 2026 10:00:00 +0000" "The beans" (("Otto" NIL "otto" "example.org")) NIL NIL NIL NIL NIL NIL "<1@example.org>")';
const structureOf = ({ type, words }: Written) =>
  `("TEXT" "${type}" ("CHARSET" "utf-8") NIL NIL "QUOTED-PRINTABLE" ${words.length} 1)`;
const literal = (text: string) => `{${text.length}}\r\n${text}`;

const FIRST_UID = 7;

/** A letter of the inbox, as far as it is asked for. */
function fetchLetter(asked: string, written: Written): string {
  const uid = Number(/FETCH (\d+)/.exec(asked)?.[1] ?? FIRST_UID);
  const head = `${letter.join('\r\n')}\r\n\r\n`;
  const items = [
    `UID ${uid}`,
    /\bFLAGS/.test(asked) && 'FLAGS ()',
    /ENVELOPE/.test(asked) && `ENVELOPE ${envelope}`,
    /BODYSTRUCTURE/.test(asked) && `BODYSTRUCTURE ${structureOf(written)}`,
    /\[HEADER\]/.test(asked) && `BODY[HEADER] ${literal(head)}`,
    /\[1\.MIME\]/.test(asked) && `BODY[1.MIME] ${literal(head)}`,
    /\[(1|TEXT)\]/.test(asked) &&
      `BODY${/\[(1|TEXT)\]/.exec(asked)?.[0]}${/<0/.test(asked) ? '<0>' : ''} ${literal(written.words)}`,
  ];
  return `* ${uid - FIRST_UID + 1} FETCH (${items.filter(Boolean).join(' ')})`;
}

/** The letters that a search finds: all are alike, and only their numbers differ. */
function search(asked: string, count: number): string {
  if (/tulips/.test(asked)) return '* SEARCH';
  const [, from = 0, to = Number.POSITIVE_INFINITY] = /UID (\d+):(\d+)/.exec(asked) ?? [];
  const uids = Array.from({ length: count }, (_, index) => FIRST_UID + index);
  return `* SEARCH ${uids.filter((uid) => uid >= Number(from) && uid <= Number(to)).join(' ')}`;
}

const imapTalk =
  (password: string, count: () => number, written: () => Written): Talk =>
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
        if (/ SEARCH /.test(line)) return `${search(line, count())}\r\n${done}`;
        return `${fetchLetter(line, written())}\r\n${done}`;
      case 'LOGOUT':
        socket.end(`* BYE\r\n${done}\r\n`);
        return undefined;
      default:
        return done;
    }
  };

const smtpTalk =
  (password: string): Talk =>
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

/** The two servers of a mailbox on free ports of this computer, as far as a sign-in needs them. */
export class TestMailServer {
  /** What came over the wire, line by line. */
  readonly heard: string[] = [];
  /** How many letters the inbox holds. */
  letters = 1;
  /** What each of them says. */
  written: Written = { type: 'PLAIN', words: 'They are gr=C3=BCn.' };
  private readonly sockets = new Set<Socket>();
  private readonly imap: Server;
  private readonly smtp: Server;

  constructor(password: string) {
    this.imap = this.serve(
      '* OK ready',
      imapTalk(
        password,
        () => this.letters,
        () => this.written,
      ),
    );
    this.smtp = this.serve('220 ready', smtpTalk(password));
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

  private serve(greeting: string, talk: Talk): Server {
    return createServer((socket) => {
      this.sockets.add(socket);
      socket.on('error', () => {});
      socket.write(`${greeting}\r\n`);
      let rest = '';
      socket.on('data', (piece) => {
        const lines = (rest + piece).split('\r\n');
        rest = lines.pop() ?? '';
        for (const line of lines) {
          this.heard.push(line);
          const answer = talk(line, socket);
          if (answer) socket.write(`${answer}\r\n`);
        }
      });
    });
  }
}
