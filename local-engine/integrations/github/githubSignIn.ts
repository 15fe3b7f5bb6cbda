/*
 * Connects an account to GitHub, either by a code that the user enters there or by a token. The
 * database holds one record per account with the state, while the device code and the token lie in
 * the vault. Nothing here runs on a timer: a sign-in advances only when `checkSignIn` is called,
 * which polls GitHub if a poll is due. Both ways end in `signInWithToken`.
 */
import { ApiError } from '../../base/http/apiError';
import { asFields } from '../../base/http/input';
import type { Workspace } from '../../context';
import {
  decryptSecret,
  deleteSecret,
  listSecrets,
  saveSecret,
} from '../../workspaces/vault/secrets';
import {
  GITHUB_API,
  GITHUB_SITE,
  githubHeaders,
  readGithubToken,
  requestGithub,
} from './requestGithub';

/**
 * Stored as JSON and returned to callers, so it must not contain the device code or the token.
 */
export interface GithubSignIn {
  state: 'signed-out' | 'signing-in' | 'signed-in';
  login?: string;
  error?: string;
  userCode?: string;
  verificationUrl?: string;
  endsAt?: number;
  /**
   * Time of the next allowed poll, and the interval in milliseconds. GitHub rejects more frequent
   * polls.
   */
  askAt?: number;
  pause?: number;
}

export function readSignIn(w: Workspace): GithubSignIn {
  const sql = 'SELECT record FROM githubSignIns WHERE accountId = ?';
  const row = w.db.first<{ record: string }>(sql, w.accountId);
  return row ? JSON.parse(row.record) : { state: 'signed-out' };
}

function saveSignIn(w: Workspace, signIn: GithubSignIn): GithubSignIn {
  w.db.run(
    'INSERT OR REPLACE INTO githubSignIns (accountId, record) VALUES (?, ?)',
    w.accountId,
    JSON.stringify(signIn),
  );
  return signIn;
}

const unreachableError = () =>
  new ApiError(502, 'server_unreachable', 'GitHub cannot be reached. Try again later.');

/** Starts GitHub's device flow: the user enters the returned code on GitHub's site. */
export async function startSignIn(w: Workspace): Promise<GithubSignIn> {
  const { clientId } = w.settings.github;
  if (!clientId) {
    const text = 'This engine is not registered with GitHub. Connect with a token instead.';
    throw new ApiError(409, 'github_needs_token', text);
  }
  const address = `${GITHUB_SITE}/login/device/code`;
  const response = await requestGithub(w, address, {
    fields: { client_id: clientId, scope: 'repo' },
  });
  const { device_code, user_code, verification_uri, expires_in, interval } = asFields(
    response.body,
  );
  // Comes before `deleteSecrets`, so that a failed start leaves an existing sign-in as it was.
  if (typeof device_code !== 'string') throw unreachableError();
  deleteSecrets(w);
  saveGithubSecret(w, 'device', device_code);
  const now = w.clock.now();
  // GitHub states seconds: an interval of 5 becomes a pause of 5000 ms.
  const pause = Number(interval ?? 5) * 1000;
  return saveSignIn(w, {
    state: 'signing-in',
    userCode: String(user_code),
    verificationUrl: String(verification_uri),
    endsAt: now + Number(expires_in ?? 900) * 1000,
    askAt: now + pause,
    pause,
  });
}

/**
 * Checks whether a running sign-in is complete. With `verifiesToken`, also checks whether GitHub
 * still accepts the token of a completed one.
 */
export async function checkSignIn(w: Workspace, verifiesToken = false): Promise<GithubSignIn> {
  const signIn = readSignIn(w);
  if (signIn.state === 'signing-in') return finishSignIn(w, signIn);
  const token = verifiesToken && signIn.state === 'signed-in' && readGithubToken(w);
  if (!token) return signIn;
  const { status } = await requestGithub(w, `${GITHUB_API}/user`, {
    headers: githubHeaders(token),
  });
  // Only a 401 ends the sign-in. If GitHub is down or cannot be reached, it stays.
  return status === 401 ? signOut(w, 'GitHub no longer accepts this sign-in.') : signIn;
}

async function finishSignIn(w: Workspace, signIn: GithubSignIn): Promise<GithubSignIn> {
  const now = w.clock.now();
  const { endsAt = 0, askAt = 0, pause = 5000 } = signIn;
  const device = listSecrets(w, 'github').find(({ name }) => name === 'device');
  // A device code missing from the vault counts as expired, since no poll is possible without it.
  if (!device || now > endsAt) return signOut(w, 'The code has expired. Start again.');
  if (now < askAt) return signIn;
  // Saved before the request, because another window may poll at the same time.
  saveSignIn(w, { ...signIn, askAt: now + pause });
  const response = await requestGithub(w, `${GITHUB_SITE}/login/oauth/access_token`, {
    fields: {
      client_id: w.settings.github.clientId,
      device_code: decryptSecret(w, 'github', device.id),
      grant_type: 'urn:ietf:params:oauth:grant-type:device_code',
    },
  });
  // The user may have cancelled the sign-in meanwhile.
  if (readSignIn(w).userCode !== signIn.userCode) return readSignIn(w);
  // Past this point the record still belongs to the polled code. A sign-in restarted during the
  // request has another user code and was returned above.
  const { access_token, error } = asFields(response.body);
  if (typeof access_token === 'string') return signInWithToken(w, access_token);
  if (error === 'slow_down') {
    // The longer pause is saved and holds for later polls too: 5 s become 10 s, then 15 s if
    // GitHub complains again.
    const longer = pause + 5000;
    return saveSignIn(w, { ...signIn, askAt: now + longer, pause: longer });
  }
  // A response without an error, as when GitHub cannot be reached, also counts as pending, so the
  // next poll tries again. The record is read anew because it holds the later `askAt`.
  const isPending = error === 'authorization_pending' || error === undefined;
  return isPending ? readSignIn(w) : signOut(w, 'GitHub has refused the sign-in.');
}

/** Saves a token after GitHub has confirmed to which user it belongs. */
export async function signInWithToken(w: Workspace, token: string): Promise<GithubSignIn> {
  const response = await requestGithub(w, `${GITHUB_API}/user`, { headers: githubHeaders(token) });
  // Such a response says nothing about the token, so it must not be reported as refused.
  if (response.status === 0 || response.status >= 500) throw unreachableError();
  const { login } = asFields(response.body);
  if (response.status !== 200 || typeof login !== 'string') {
    throw new ApiError(400, 'key_refused', 'GitHub does not accept this token.', 'token');
  }
  // Only now are the device code and any older token removed. A refused token therefore leaves the
  // previous sign-in intact.
  deleteSecrets(w);
  saveGithubSecret(w, 'token', token);
  return saveSignIn(w, { state: 'signed-in', login });
}

export function signOut(w: Workspace, error?: string): GithubSignIn {
  deleteSecrets(w);
  return saveSignIn(w, { state: 'signed-out', error });
}

const saveGithubSecret = (w: Workspace, name: string, value: string) =>
  saveSecret(w, { kind: 'github', name, value, facts: { bots: 'all' } });

/**
 * Removes the device code as well as the token, as both are stored under the same kind.
 */
function deleteSecrets(w: Workspace): void {
  for (const { id } of listSecrets(w, 'github')) deleteSecret(w, 'github', id);
}
