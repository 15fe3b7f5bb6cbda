import { newCode } from '../../base/ids';
import type { Workspace } from '../../context';

/** The time that a user needs to type the code on the sign-in page. */
const TYPING_MS = 8000;

/**
 * Simulates GitHub for tests that have no GitHub server of their own. The sign-in completes by
 * itself.
 */
export const simulatedGithub =
  ({ clock }: Workspace): typeof fetch =>
  async (address, init) => {
    const sent = typeof init?.body === 'string' ? JSON.parse(init.body) : {};
    switch (new URL(String(address)).pathname) {
      case '/login/device/code':
        return Response.json({
          device_code: String(clock.now() + TYPING_MS),
          user_code: newCode(2),
          verification_uri: '/api/github/sign-in/practice',
          interval: 1,
        });
      case '/login/oauth/access_token':
        return Response.json(
          clock.now() < Number(sent.device_code)
            ? { error: 'authorization_pending' }
            : { access_token: 'practice' },
        );
      case '/user':
        return Response.json({ login: 'practice' });
      case '/notifications':
      case '/issues':
        return Response.json([]);
      default:
        return Response.json({ message: 'Not Found' }, { status: 404 });
    }
  };
