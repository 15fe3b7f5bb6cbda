/*
 * Lets tests act as separate signed-in people against one engine. Each call sends the stored
 * cookies and then stores those of the answer, so calls of one visitor should be awaited in turn.
 */
import type { TestEngine } from '../testEngine';

/**
 * A browser on another computer. It stores its cookies and sends the same headers as the client.
 */
export class TestVisitor {
  private readonly cookies = new Map<string, string>();

  constructor(
    private readonly tolva: TestEngine,
    private readonly address = '192.0.2.7',
  ) {}

  async call(method: string, path: string, body?: object) {
    const cookie = [...this.cookies].map(([name, value]) => `${name}=${value}`).join('; ');
    const headers = { 'x-tolva-csrf': '1', 'x-forwarded-for': this.address, cookie };
    const answer = await this.tolva.call(method, `/api/${path}`, body, headers);
    for (const line of answer.headers.getSetCookie()) {
      // Keeps the text up to the first semicolon and drops attributes such as expiry, so a cleared
      // cookie stays with an empty value.
      const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(line) ?? [];
      this.cookies.set(name, value);
    }
    return answer;
  }

  forget(cookie: string): void {
    // Matches by prefix, so one call can drop several cookies.
    for (const name of this.cookies.keys()) if (name.startsWith(cookie)) this.cookies.delete(name);
  }

  post = (path: string, body: object = {}) => this.call('POST', path, body);

  async signIn(email: string) {
    await this.post('auth/email/start', { email });
    // The code is read only after the start request has finished.
    return this.post('auth/email/verify', { email, code: this.tolva.readMailedCode() });
  }

  session = async () => (await this.call('GET', 'auth/session')).body;
  id = async () => String((await this.session()).id);
  isSignedIn = async () => (await this.call('GET', 'bots')).status === 200;
  isConfirmed = async () => typeof (await this.session()).trustedAt === 'number';
}
