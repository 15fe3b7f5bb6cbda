import { Hono } from 'hono';
import { readInput } from '../base/http/input';
import { Refusal } from '../base/http/refusal';
import type { ApiEnv } from '../context';
import { listShares, publishPage, revokeShare } from '../homes/files/shares';
import { pageAddress } from './pageAddress';

const DAY = 24 * 3600_000;
const lifetimes = { '24h': DAY, '7d': 7 * DAY, '30d': 30 * DAY };
const LARGEST_PAGE = 512 * 1024;

export const shares = new Hono<ApiEnv>()
  .post('/canvas/share', async (c) => {
    // In JSON some characters take six times their place.
    const input = await readInput(c, 8 * LARGEST_PAGE);
    const html = input.text('html', { max: Number.POSITIVE_INFINITY });
    if (Buffer.byteLength(html) > LARGEST_PAGE) {
      throw new Refusal(413, 'too_large', 'The page is too large to share: at most 512 KB fit.');
    }
    const pin = input.optionalText('pin');
    if (pin !== undefined && !/^[A-Za-z0-9]{4,12}$/.test(pin)) {
      throw input.bad('pin', 'must be 4 to 12 Latin letters or digits');
    }
    const ttl = input.oneOf('ttl', ['24h', '7d', '30d']);
    const share = await publishPage(c.var.workspace, {
      title: input.text('title', { mayBeBlank: true }),
      html,
      brandMode: input.oneOf('brandMode', ['tolva', 'vantrel']),
      lifetimeMs: lifetimes[ttl],
      pin,
    });
    return c.json({ share, address: pageAddress(c) });
  })
  .get('/canvas/shares', (c) =>
    c.json({ shares: listShares(c.var.workspace), address: pageAddress(c) }),
  )
  .post('/canvas/share/:id/revoke', (c) => {
    revokeShare(c.var.workspace, c.req.param('id'));
    return c.json({ status: 'revoked' });
  });
