/*
 * Replaces endpoint functions with Vitest spies that look up answers by client, so clients with
 * different answers can share one spy. The spies are installed before the answers are stored, so
 * an unknown name throws while the client's stored answers are still unchanged.
 */
import { vi } from 'vitest';
import type { RequestCore } from '../requestCore';

type Call = (client: RequestCore, ...args: unknown[]) => unknown;
type Answers = Record<string, ReturnType<typeof vi.fn> | ((...args: never[]) => unknown)>;

const areas = Object.values(
  import.meta.glob<Record<string, Call>>(
    ['../../endpoints/*.ts', '../../{session,signIn}.ts', '!**/*.test.ts'],
    { eager: true },
  ),
);
const answersByClient = new WeakMap<RequestCore, Answers>();

function mockCall(name: string): void {
  const area = areas.find((each) => name in each);
  const call = area?.[name];
  if (!call) throw new Error(`src/engine/endpoints has no function "${name}".`);
  // Spying twice would make `call` the spy itself, and the fallback for clients without an answer
  // would then call itself without end.
  if (vi.isMockFunction(call)) return;
  vi.spyOn(area, name).mockImplementation((client, ...args) => {
    const answer = answersByClient.get(client)?.[name] as
      | ((...given: unknown[]) => unknown)
      | undefined;
    return answer ? answer(...args) : call(client, ...args);
  });
}

/**
 * Mocks endpoint functions for one client, by function name. Nothing is sent. For tests of code
 * that uses these functions.
 */
export function mockEngineCalls<Client extends RequestCore>(
  client: Client,
  answers: Answers,
): Client {
  Object.keys(answers).forEach(mockCall);
  // Merged with earlier answers; for a repeated name the later answer wins.
  answersByClient.set(client, { ...answersByClient.get(client), ...answers });
  return client;
}
