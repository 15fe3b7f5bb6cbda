import { Hono } from 'hono';
import { readInput } from '../base/http/input';
import { Refusal } from '../base/http/refusal';
import type { ApiEnv, Workspace } from '../context';
import { listShares, publishPage, revokeShare } from '../homes/files/shares';
import { enter, needRoomAdmin } from '../rooms/people';
import { pageAddress } from './pageAddress';

const DAY = 24 * 3600_000;
const lifetimes = { '24h': DAY, '7d': 7 * DAY, '30d': 30 * DAY };
const LARGEST_PAGE = 512 * 1024;
const ID = { max: 200 };

interface Publisher {
  home: Workspace;
  /** Its links open nothing after that. */
  endsAt: number;
}

/** Whose links are meant: one's own, or those of a room, which belong to whoever looks after it. */
function publisherOf(w: Workspace, roomId: string | undefined): Publisher {
  if (roomId === undefined) return { home: w, endsAt: Number.POSITIVE_INFINITY };
  const place = enter(w, roomId);
  needRoomAdmin(place);
  const { endsAt } = place.room;
  // Once it has ended only its owner is there, as in a chat of their own.
  const isAhead = endsAt !== null && endsAt > w.clock.now();
  return { home: place.home, endsAt: isAhead ? endsAt : Number.POSITIVE_INFINITY };
}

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
    const { home, endsAt } = publisherOf(c.var.workspace, input.optionalText('roomId', ID));
    const share = await publishPage(home, {
      title: input.text('title', { mayBeBlank: true }),
      html,
      brandMode: input.oneOf('brandMode', ['tolva', 'vantrel']),
      lifetimeMs: Math.min(lifetimes[ttl], endsAt - home.clock.now()),
      pin,
    });
    return c.json({ share, address: pageAddress(c) });
  })
  .get('/canvas/shares', (c) => {
    const { home } = publisherOf(c.var.workspace, c.req.query('roomId'));
    return c.json({ shares: listShares(home), address: pageAddress(c) });
  })
  .post('/canvas/share/:id/revoke', async (c) => {
    const roomId = (await readInput(c)).optionalText('roomId', ID);
    revokeShare(publisherOf(c.var.workspace, roomId).home, c.req.param('id'));
    return c.json({ status: 'revoked' });
  });
