import { type Context, Hono } from 'hono';
import { readInput } from '../base/http/input';
import { phrase } from '../base/words/language';
import type { ApiEnv } from '../context';
import {
  acceptToken,
  checkSignIn,
  type GithubSignIn,
  signOut,
  startSignIn,
} from '../reach/github/signIn';

function answer(
  c: Context<ApiEnv>,
  { state, login, error, userCode, verificationUrl }: GithubSignIn,
) {
  return c.json({
    ...{ state, login, userCode },
    error: error && phrase(c.var.workspace, error),
    verificationUrl: verificationUrl && new URL(verificationUrl, c.req.url).href,
  });
}

const forget = (c: Context<ApiEnv>) => answer(c, signOut(c.var.workspace));

export const github = new Hono<ApiEnv>()
  .get('/github/sign-in', async (c) =>
    answer(c, await checkSignIn(c.var.workspace, c.req.query('check') === '1')),
  )
  .get('/github/sign-in/practice', (c) =>
    c.text('This is a practice sign-in. Type nothing: in a few seconds Tolva goes on by itself.'),
  )
  .post('/github/sign-in/start', async (c) => answer(c, await startSignIn(c.var.workspace)))
  .post('/github/sign-in/token', async (c) => {
    const token = (await readInput(c)).text('token', { max: 1000 }).trim();
    return answer(c, await acceptToken(c.var.workspace, token));
  })
  .post('/github/sign-in/cancel', forget)
  .post('/github/sign-in/sign-out', forget);
