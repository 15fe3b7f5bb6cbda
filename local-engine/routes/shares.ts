import { Hono } from 'hono';
import { ApiError } from '../base/http/apiError';
import { readInput } from '../base/http/input';
import type { ApiEnv, Workspace } from '../context';
import { requireRoomAccess, requireRoomAdmin } from '../rooms/roomMembers';
import { listShares, publishPage, revokeShare } from '../workspaces/files/shares';
import { getPageAddress } from './pageAddress';

const DAY = 24 * 3600_000;
const ttlMs = { '24h': DAY, '7d': 7 * DAY, '30d': 30 * DAY };
const MAX_PAGE_SIZE = 512 * 1024;
const ID = { max: 200 };

interface Publisher {
  workspace: Workspace;
  /** After this time the links stop working. */
  endsAt: number;
}

/**
 * Without a room id the links belong to the current person. Links of a room belong to its admins.
 */
function getPublisher(w: Workspace, roomId: string | undefined): Publisher {
  if (roomId === undefined) return { workspace: w, endsAt: Number.POSITIVE_INFINITY };
  const context = requireRoomAccess(w, roomId);
  requireRoomAdmin(context);
  const { endsAt } = context.room;
  // After a room has ended, only its owner has access, so the end no longer limits new links.
  const isInFuture = endsAt !== null && endsAt > w.clock.now();
  return { workspace: context.workspace, endsAt: isInFuture ? endsAt : Number.POSITIVE_INFINITY };
}

export const shares = new Hono<ApiEnv>()
  .post('/canvas/share', async (c) => {
    // JSON can encode one character as up to six.
    const input = await readInput(c, 8 * MAX_PAGE_SIZE);
    const html = input.text('html', { max: Number.POSITIVE_INFINITY });
    if (Buffer.byteLength(html) > MAX_PAGE_SIZE) {
      throw new ApiError(413, 'too_large', 'The page is too large to share: the limit is 512 KB.');
    }
    const pin = input.optionalText('pin');
    if (pin !== undefined && !/^[A-Za-z0-9]{4,12}$/.test(pin)) {
      throw input.bad('pin', 'must be 4 to 12 Latin letters or digits');
    }
    const ttl = input.oneOf('ttl', ['24h', '7d', '30d']);
    const { workspace, endsAt } = getPublisher(c.var.workspace, input.optionalText('roomId', ID));
    const share = await publishPage(workspace, {
      title: input.text('title', { mayBeBlank: true }),
      html,
      brandMode: input.oneOf('brandMode', ['tolva', 'vantrel']),
      lifetimeMs: Math.min(ttlMs[ttl], endsAt - workspace.clock.now()),
      pin,
    });
    return c.json({ share, address: getPageAddress(c) });
  })
  .get('/canvas/shares', (c) => {
    const { workspace } = getPublisher(c.var.workspace, c.req.query('roomId'));
    return c.json({ shares: listShares(workspace), address: getPageAddress(c) });
  })
  .post('/canvas/share/:id/revoke', async (c) => {
    const roomId = (await readInput(c)).optionalText('roomId', ID);
    revokeShare(getPublisher(c.var.workspace, roomId).workspace, c.req.param('id'));
    return c.json({ status: 'revoked' });
  });
