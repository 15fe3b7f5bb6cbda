import { setTimeout as wait } from 'node:timers/promises';
import type { Workspace } from '../../context';
import { listTools } from '../../reach/connectors/ask';
import { reportLock } from '../../reach/connectors/reportLock';
import { listServers, type Server } from '../../reach/connectors/servers';
import { type Loan, lenderOf } from '../../sharing/loan';
import type { Giver } from '../turn/means';
import type { Turn } from '../turn/turn';
import { isOpenService } from './guestHome';
import { KEY_IS_CLOSED, whyClosed } from './serviceTool';

/** How long a turn waits for the tools of a service that it does not know yet. */
const WAITS = 10_000;
const ASKS_AGAIN_AFTER = 60_000;
const DAY = 24 * 3600_000;

const usable = (giver: Giver): Server[] =>
  listServers(giver.w).filter((server) => whyClosed(giver, server) === null);

/** What a server waits for until its user has done it. */
const wishOf = ({ auth }: Server): string | null =>
  (auth === 'required' && 'the user must sign in') ||
  (auth === 'key' && 'the user must enter its key') ||
  null;

/** Asks for the tools that are not known yet, and without waiting for those known since long. */
async function askForTools(w: Workspace, servers: Server[]): Promise<void> {
  const age = ({ askedAt = 0 }: Server) => w.clock.now() - askedAt;
  const ask = ({ name }: Server) =>
    listTools(w, name).catch((error: unknown) => reportLock(w, name, error));
  for (const server of servers) if (server.tools && age(server) > DAY) void ask(server);
  const isDue = (server: Server) =>
    !server.tools && wishOf(server) === null && age(server) > ASKS_AGAIN_AFTER;
  const asked = servers.filter(isDue).map(ask);
  if (asked.length > 0) await Promise.race([Promise.all(asked), wait(WAITS, null, { ref: false })]);
}

/** The services that come with a lent bot: those that the owner has named. */
export async function findLentServices(turn: Turn, loan: Loan): Promise<Server[]> {
  const { w, botId } = lenderOf(loan);
  const names = loan.invite.terms.computer?.apps.map((name) => name.toLowerCase()) ?? [];
  const named = () => usable({ w, botId }).filter(({ name }) => names.includes(name.toLowerCase()));
  await turn.until(askForTools(w, named()));
  return named();
}

/** The services that a bot may use in a turn, and what it should know of those that are silent. */
export async function findServices(turn: Turn): Promise<{ servers: Server[]; note: string }> {
  await turn.until(askForTools(turn.w, usable(turn)));
  const servers = usable(turn);
  // No word of a server's own stands among the rules of the bot.
  const silent = listServers(turn.w).flatMap((server) => {
    const { name, tools } = server;
    if (!isOpenService(turn, name)) return [];
    const reason = whyClosed(turn, server);
    if (reason === 'key') return `- ${name}: ${KEY_IS_CLOSED}`;
    if (reason || tools) return [];
    return `- ${name}: ${wishOf(server) ?? 'silent'}`;
  });
  const note = silent.length > 0 ? `Connected, but not usable now:\n${silent.join('\n')}` : '';
  return { servers, note };
}
