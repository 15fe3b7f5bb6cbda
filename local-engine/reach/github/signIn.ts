/*
 * Signs an account in to GitHub, either with a code that the user types there or with a finished
 * token, and stores how far it has come as one record per account. `startSignIn` keeps the device
 * code, repeated calls of `checkSignIn` ask whether it was confirmed, and `acceptToken` puts the
 * token in its place. The device code and the token lie among the secrets, not in the record, and
 * each new one replaces whatever was there.
 */
import { asFields } from '../../base/http/input';
import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { deleteSecret, keepSecret, listSecrets, openSecret } from '../../homes/safe/secrets';
import { askGithub, GITHUB_API, GITHUB_SITE, githubHeaders, readToken } from './askGithub';

/**
 * Which fields are set depends on `state`: `login` when signed in, the code and its times while
 * signing in, `error` after a failed end.
 */
export interface GithubSignIn {
  state: 'signed-out' | 'signing-in' | 'signed-in';
  login?: string;
  /** Why the last sign-in has ended. */
  error?: string;
  /** What the user types at GitHub, and where. */
  userCode?: string;
  verificationUrl?: string;
  endsAt?: number;
  /** GitHub turns away who asks more often. */
  askAt?: number;
  /**
   * The least time between two questions, in milliseconds, like `endsAt` and `askAt`.
   */
  pause?: number;
}

export function readSignIn(w: Workspace): GithubSignIn {
  const sql = 'SELECT record FROM githubSignIns WHERE accountId = ?';
  const row = w.db.first<{ record: string }>(sql, w.accountId);
  return row ? JSON.parse(row.record) : { state: 'signed-out' };
}

/**
 * Replaces the whole record: a field that should survive must be spread into `signIn`.
 */
function store(w: Workspace, signIn: GithubSignIn): GithubSignIn {
  w.db.run(
    'INSERT OR REPLACE INTO githubSignIns (accountId, record) VALUES (?, ?)',
    w.accountId,
    JSON.stringify(signIn),
  );
  return signIn;
}

const unreachable = () =>
  new Refusal(502, 'server_unreachable', 'GitHub cannot be reached. Try again later.');

/** Asks for a code that the user types at GitHub. */
export async function startSignIn(w: Workspace): Promise<GithubSignIn> {
  const { clientId } = w.settings.github;
  if (!clientId) {
    const text = 'This engine is not registered at GitHub. Connect with a token instead.';
    throw new Refusal(409, 'github_needs_token', text);
  }
  const address = `${GITHUB_SITE}/login/device/code`;
  const answer = await askGithub(w, address, { fields: { client_id: clientId, scope: 'repo' } });
  const { device_code, user_code, verification_uri, expires_in, interval } = asFields(answer.body);
  if (typeof device_code !== 'string') throw unreachable();
  // Only after GitHub has given a code, so a failed start leaves an earlier sign-in as it was.
  forgetSecrets(w);
  keep(w, 'device', device_code);
  const now = w.clock.now();
  // GitHub counts in seconds: an interval of 5 becomes a pause of 5000, and 900 seconds make the
  // code last 15 minutes.
  const pause = Number(interval ?? 5) * 1000;
  return store(w, {
    state: 'signing-in',
    userCode: String(user_code),
    verificationUrl: String(verification_uri),
    endsAt: now + Number(expires_in ?? 900) * 1000,
    askAt: now + pause,
    pause,
  });
}

/** Looks whether a sign-in under way is done; with `isAsked` also whether a finished one still holds. */
export async function checkSignIn(w: Workspace, isAsked = false): Promise<GithubSignIn> {
  const signIn = readSignIn(w);
  if (signIn.state === 'signing-in') return finishSignIn(w, signIn);
  const token = isAsked && signIn.state === 'signed-in' && readToken(w);
  if (!token) return signIn;
  const { status } = await askGithub(w, `${GITHUB_API}/user`, { headers: githubHeaders(token) });
  // Only a 401 ends the sign-in. A status of 0 or 500 says nothing about the token, so an outage
  // signs nobody out.
  return status === 401 ? signOut(w, 'GitHub does not accept this sign-in any more.') : signIn;
}

async function finishSignIn(w: Workspace, signIn: GithubSignIn): Promise<GithubSignIn> {
  const now = w.clock.now();
  const { endsAt = 0, askAt = 0, pause = 5000 } = signIn;
  const device = listSecrets(w, 'github').find(({ name }) => name === 'device');
  // A record without `endsAt` counts as run out.
  if (!device || now > endsAt) return signOut(w, 'The code has run out. Begin once more.');
  // Too early, the stored state is returned without a request, so a page may call more often than
  // GitHub allows.
  if (now < askAt) return signIn;
  // Another page may ask in the same moment.
  store(w, { ...signIn, askAt: now + pause });
  const answer = await askGithub(w, `${GITHUB_SITE}/login/oauth/access_token`, {
    fields: {
      client_id: w.settings.github.clientId,
      device_code: openSecret(w, 'github', device.id),
      grant_type: 'urn:ietf:params:oauth:grant-type:device_code',
    },
  });
  // The user may have cancelled meanwhile.
  if (readSignIn(w).userCode !== signIn.userCode) return readSignIn(w);
  const { access_token, error } = asFields(answer.body);
  if (typeof access_token === 'string') return acceptToken(w, access_token);
  // The pause grows for good: after 5000 the next question waits 10000, and another `slow_down`
  // makes it 15000.
  if (error === 'slow_down') {
    const longer = pause + 5000;
    return store(w, { ...signIn, askAt: now + longer, pause: longer });
  }
  // An answer that names no error counts as waiting too, so one odd reply does not throw the code
  // away; any other error ends the sign-in.
  const isWaiting = error === 'authorization_pending' || error === undefined;
  // Read afresh, because `signIn` still holds the `askAt` from before this question.
  return isWaiting ? readSignIn(w) : signOut(w, 'GitHub has refused the sign-in.');
}

/** Keeps a token once GitHub has said whose it is. */
export async function acceptToken(w: Workspace, token: string): Promise<GithubSignIn> {
  const answer = await askGithub(w, `${GITHUB_API}/user`, { headers: githubHeaders(token) });
  // GitHub has not judged the token here, so the user is told to try later instead of that the
  // token is bad.
  if (answer.status === 0 || answer.status >= 500) throw unreachable();
  const { login } = asFields(answer.body);
  if (answer.status !== 200 || typeof login !== 'string') {
    throw new Refusal(400, 'key_refused', 'GitHub does not accept this token.', 'token');
  }
  // Only a token that has proved itself drives out the old secrets; a refused one leaves them
  // alone. A waiting device code goes as well.
  forgetSecrets(w);
  keep(w, 'token', token);
  return store(w, { state: 'signed-in', login });
}

/**
 * Without `error`, the field is left out of the stored JSON, so a deliberate sign-out shows no
 * reason.
 */
export function signOut(w: Workspace, error?: string): GithubSignIn {
  forgetSecrets(w);
  return store(w, { state: 'signed-out', error });
}

const keep = (w: Workspace, name: string, value: string) =>
  keepSecret(w, { kind: 'github', name, value, facts: { bots: 'all' } });

/**
 * Takes the device code as well as the token, so signing out also stops a sign-in under way.
 */
function forgetSecrets(w: Workspace): void {
  for (const { id } of listSecrets(w, 'github')) deleteSecret(w, 'github', id);
}
