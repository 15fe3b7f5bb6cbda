/*
 * Serves the GitHub sign-in of a workspace: reading its state, starting it, completing it with a
 * token and ending it. Apart from the practice page, the handlers pass the workspace to a function
 * of `githubSignIn` and send the sign-in that comes back through one shared function, so the
 * client gets the same shape of answer from them.
 */
import { type Context, Hono } from 'hono';
import { readInput } from '../base/http/input';
import { translate } from '../base/texts/language';
import type { ApiEnv } from '../context';
import {
  checkSignIn,
  type GithubSignIn,
  signInWithToken,
  signOut,
  startSignIn,
} from '../integrations/github/githubSignIn';

function respondWithState(
  c: Context<ApiEnv>,
  { state, login, error, userCode, verificationUrl }: GithubSignIn,
) {
  // A relative verification address, such as that of a page of this engine, becomes a full one
  // based on the address of the request; an absolute one keeps its own host.
  return c.json({
    ...{ state, login, userCode },
    error: error && translate(c.var.workspace, error),
    verificationUrl: verificationUrl && new URL(verificationUrl, c.req.url).href,
  });
}

/**
 * Cancelling and signing out share this handler, so both end in `signOut`.
 */
const disconnect = (c: Context<ApiEnv>) => respondWithState(c, signOut(c.var.workspace));

export const github = new Hono<ApiEnv>()
  .get('/github/sign-in', async (c) =>
    respondWithState(c, await checkSignIn(c.var.workspace, c.req.query('check') === '1')),
  )
  .get('/github/sign-in/practice', (c) =>
    c.text(
      'This is a practice sign-in. There is nothing to type: Tolva continues by itself in a few seconds.',
    ),
  )
  .post('/github/sign-in/start', async (c) =>
    respondWithState(c, await startSignIn(c.var.workspace)),
  )
  .post('/github/sign-in/token', async (c) => {
    const token = (await readInput(c)).text('token', { max: 1000 }).trim();
    return respondWithState(c, await signInWithToken(c.var.workspace, token));
  })
  .post('/github/sign-in/cancel', disconnect)
  .post('/github/sign-in/sign-out', disconnect);
