import { vi } from 'vitest';
import type { RequestCore } from '../core';

type Call = (client: RequestCore, ...args: unknown[]) => unknown;
type Answers = Record<string, ReturnType<typeof vi.fn> | ((...args: never[]) => unknown)>;

const areas = Object.values(
  import.meta.glob<Record<string, Call>>(
    ['../../endpoints/*.ts', '../../{session,signIn}.ts', '!**/*.test.ts'],
    { eager: true },
  ),
);
const answersOf = new WeakMap<RequestCore, Answers>();

function standIn(name: string): void {
  const area = areas.find((each) => name in each);
  const call = area?.[name];
  if (!call) throw new Error(`The engine has no call "${name}".`);
  if (vi.isMockFunction(call)) return;
  vi.spyOn(area, name).mockImplementation((client, ...args) => {
    const answer = answersOf.get(client)?.[name] as ((...given: unknown[]) => unknown) | undefined;
    return answer ? answer(...args) : call(client, ...args);
  });
}

/**
 * For tests that look at what happens around the engine's calls: those made with this client get
 * their answers from here, by their names, and nothing is sent.
 */
export function answerCalls<Client extends RequestCore>(client: Client, answers: Answers): Client {
  Object.keys(answers).forEach(standIn);
  answersOf.set(client, { ...answersOf.get(client), ...answers });
  return client;
}
