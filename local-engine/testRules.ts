import type { Context, Next } from 'hono';
import type { ApiEnv } from './context';

export interface TestRule {
  /** The path without its query. `*` matches any characters. */
  path: string;
  method?: string;
  times: number;
  delayMs?: number;
  /** Status 0 closes the connection without a response. */
  answer?: { status: number; body: unknown };
  /** Whether the engine handles the request before the response is replaced. */
  runsRequest?: boolean;
}

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

const matches = (rule: TestRule, c: Context): boolean => {
  const parts = rule.path.split('*').map((part) => part.replace(/[.*+?^${}()|[\]\\]/g, '\\$&'));
  const isPath = new RegExp(`^${parts.join('.*')}$`).test(c.req.path);
  return isPath && (rule.method === undefined || rule.method === c.req.method);
};

/** Delays and responses that a test has set in place of the engine's own. */
export class TestRules {
  private rules: TestRule[] = [];

  add(rule: TestRule): void {
    this.rules.push(rule);
  }

  clear(): void {
    this.rules = [];
  }

  async apply(c: Context<ApiEnv>, next: Next): Promise<Response | undefined> {
    const rule = this.rules.find((one) => matches(one, c));
    if (!rule) {
      await next();
      return undefined;
    }
    rule.times -= 1;
    if (rule.times <= 0) this.rules = this.rules.filter((other) => other !== rule);
    if (rule.delayMs) await wait(rule.delayMs);
    if (!rule.answer || rule.runsRequest) await next();
    if (!rule.answer) return undefined;
    if (rule.answer.status === 0) c.env.outgoing.destroy();
    const { status, body } = rule.answer;
    c.res = Response.json(body ?? {}, { status: status || 503 });
    return c.res;
  }
}
