import { type Context, Hono } from 'hono';
import type { ApiEnv } from '../context';
import { readInput } from '../http/input';
import {
  acceptGithubToken,
  describeGithub,
  signOutOfGithub,
  startGithub,
} from '../workspace/githubSignIn';

function answer(c: Context<ApiEnv>) {
  const status = describeGithub(c.var.workspace);
  // The page on which the code would be typed.
  const verificationUrl = new URL('/api/github/sign-in/practice', c.req.url).href;
  return c.json(status.state === 'signing-in' ? { ...status, verificationUrl } : status);
}

function forget(c: Context<ApiEnv>) {
  signOutOfGithub(c.var.workspace);
  return answer(c);
}

export const github = new Hono<ApiEnv>()
  .get('/github/sign-in', answer)
  .get('/github/sign-in/practice', (c) =>
    c.text('This is a practice sign-in. Type nothing: in a few seconds Tolva goes on by itself.'),
  )
  .post('/github/sign-in/start', (c) => {
    startGithub(c.var.workspace);
    return answer(c);
  })
  .post('/github/sign-in/token', async (c) => {
    (await readInput(c)).text('token', { max: 1000 });
    acceptGithubToken(c.var.workspace);
    return answer(c);
  })
  .post('/github/sign-in/cancel', forget)
  .post('/github/sign-in/sign-out', forget);
