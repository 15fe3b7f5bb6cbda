import { Hono } from 'hono';
import type { ApiEnv } from '../context';
import { listSecrets } from '../workspace/secrets';

export const vault = new Hono<ApiEnv>().get('/vault', (c) => {
  const w = c.var.workspace;
  return c.json({
    secrets: listSecrets(w, 'secret'),
    logins: listSecrets(w, 'login'),
    onePassword: { connected: false },
    bitwarden: { connected: false },
    bitwardenSecrets: { connected: false },
  });
});
