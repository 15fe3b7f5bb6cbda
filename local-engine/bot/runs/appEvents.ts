/*
 * Maps each app that can wake a bot to its events, its connection test and its way of looking for
 * news. The listing sorts the apps by that test, and a check throws a Refusal for a choice that
 * cannot work. A look runs the same check first, so an app that has since been disconnected or
 * closed to the bot yields a problem instead of news. Nothing is remembered here: `known` comes
 * from the caller and goes back to it in the Look.
 */
import { Refusal } from '../../base/http/refusal';
import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import type { AppTrigger, Look } from '../../homes/routines/appTriggers';
import { listSecrets } from '../../homes/safe/secrets';
import { type KnownNews, lookAtGithub } from '../../reach/github/news';
import { readSignIn } from '../../reach/github/signIn';
import { type KnownLetters, lookForLetters } from '../../reach/mail/newLetters';
import { listMailboxes } from '../../reach/mail/readMail';

interface App {
  name: string;
  /** The events by their ids. */
  events: Record<string, string>;
  /** Under which kind its keys lie in the safe. */
  keys: 'mail' | 'github';
  isConnected: (w: Workspace) => boolean;
  /**
   * The shape of `known` differs from app to app and each entry casts it unchecked, so what one
   * app returned must never be handed to another.
   */
  look: (w: Workspace, event: string, known: unknown) => Promise<Look>;
}

const apps: Record<string, App> = {
  email: {
    name: 'Email',
    events: { new_email: 'New email' },
    keys: 'mail',
    isConnected: (w) => listMailboxes(w).length > 0,
    look: (w, _, known) => lookForLetters(w, known as KnownLetters | undefined),
  },
  github: {
    name: 'GitHub',
    events: {
      notification: 'New notification',
      issue: 'New issue',
      pull_request: 'New pull request',
    },
    keys: 'github',
    isConnected: (w) => readSignIn(w).state === 'signed-in',
    look: (w, event, known) => lookAtGithub(w, event, known as KnownNews | undefined),
  },
};

/** What can wake a bot, and which apps would have to be connected for more. */
export function listAppEvents(w: Workspace) {
  const all = Object.entries(apps);
  const connected = all.filter(([, app]) => app.isConnected(w));
  const others = all.filter(([, app]) => !app.isConnected(w));
  return {
    apps: connected.map(([app, { name, events }]) => ({
      app,
      name: phrase(w, name),
      events: Object.entries(events).map(([event, text]) => ({ event, name: phrase(w, text) })),
    })),
    unavailable:
      connected.length > 0 ? '' : phrase(w, 'Connect one of these under “Apps”, then choose.'),
    notConnected: others.map(([, { name }]) => ({ name: phrase(w, name) })),
  };
}

type Source = Pick<AppTrigger, 'botId' | 'app' | 'event'>;

/** Refuses an event that this bot can never hear of. */
export function needAppEvent(w: Workspace, { botId, app: id, event }: Source): void {
  const app = apps[id];
  // An unknown app and an unknown event of a known app end in the same refusal.
  if (!app?.events[event]) throw new Refusal(400, 'no_such_event', 'There is no such event.');
  if (!app.isConnected(w)) {
    throw new Refusal(409, 'not_connected', phrase(w, 'Connect this app first.'));
  }
  // Each key of this kind must be open to the bot: with one key for 'all' and one for ['b2'], bot
  // b1 is refused.
  const isOpen = listSecrets(w, app.keys).every(
    ({ bots }) => bots === 'all' || bots.includes(botId),
  );
  if (!isOpen) throw new Refusal(403, 'app_closed', phrase(w, 'This bot may not use the app.'));
}

/** What has happened since the last look; without `known` only where things stand. */
export async function lookAtApp(w: Workspace, source: Source, known?: unknown): Promise<Look> {
  const app = apps[source.app];
  try {
    needAppEvent(w, source);
  } catch (error) {
    // Hands `known` back unchanged, so that the next look after the problem is solved starts from
    // the same point.
    return { happened: [], known, problem: (error as Refusal).message };
  }
  return (app as App).look(w, source.event, known);
}

export const nameOfEvent = (w: Workspace, { app, event }: Source): string =>
  phrase(w, apps[app]?.events[event] ?? event);
