/*
 * Serves the showcase of bots and the demo conversations that visitors can hold with them. A demo
 * starts with /demo/sessions, which returns an id and a claim token. Each /demo/turn sends a
 * message under that id, and /demo/claim later uses both values to import the conversation.
 * Visitors without an account are recognised by a cookie, and texts are chosen by the language of
 * each request.
 */
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import { type Context, Hono } from 'hono';
import { getCookie, setCookie } from 'hono/cookie';
import { readForeign } from '../base/database/readForeign';
import { type Input, queryNumber, readInput } from '../base/http/input';
import { remoteAddressOf } from '../base/http/remoteAddress';
import { newToken } from '../base/ids';
import type { Language } from '../base/texts/language';
import type { ApiEnv } from '../context';
import { authenticate } from '../people/authenticate';
import { claimDemo, readDemoMessages } from '../showcase/claimDemo';
import { openDemo, requireDemo } from '../showcase/demos';
import { answerDemo, findRunningRequestId } from '../showcase/demoTurn';
import { describeListing } from '../showcase/describeListing';
import {
  type ListingTexts,
  publishListing,
  reportListing,
  reportReasons,
  requireListingBySlug,
  requireVisibleListing,
  searchListings,
  withdrawListing,
} from '../showcase/listings';

/**
 * In seconds, because that is the unit of a cookie's maxAge. Thirty of these make 2,592,000.
 */
const DAY = 24 * 3600;
const ID = { max: 200 };
/**
 * Object.keys returns plain strings, so the cast restores the exact names for oneOf. A reason
 * added to reportReasons is accepted without a change here.
 */
const reasons = Object.keys(reportReasons) as (keyof typeof reportReasons)[];

/**
 * The query parameter wins over the header, and only the start of the value counts.
 * "ru-RU,en;q=0.5" gives Russian, while "en,ru;q=0.9" gives English. An empty `lang` also gives
 * English, because `??` does not go on to the header.
 */
const getLanguage = (c: Context): Language =>
  (c.req.query('lang') ?? c.req.header('accept-language') ?? '').startsWith('ru') ? 'ru' : 'en';

/**
 * Gives undefined for a visitor who is not signed in, so public routes can personalise a listing
 * without demanding a session.
 */
const findReader = (c: Context<ApiEnv>) => authenticate(c.var.workspace, c)?.accountId;

/** Identifies the browser of a visitor without an account. */
function getVisitorId(c: Context<ApiEnv>): string {
  // Browsers share cookies between the ports of a host, so the port in the name keeps two engines
  // on one computer apart.
  const name = `tolva_visitor_${c.var.workspace.settings.port}`;
  const id = getCookie(c, name) ?? newToken();
  // The cookie is written on each call, even if it already exists, so the 30 days start again with
  // each visit to a demo.
  setCookie(c, name, id, { path: '/api', httpOnly: true, sameSite: 'Lax', maxAge: 30 * DAY });
  return id;
}

function readWebsite(input: Input): string | undefined {
  const address = input.optionalText('external_url', { max: 500 })?.trim();
  if (address === undefined) return undefined;
  if (/^https?:\/\/\S+$/i.test(address) && URL.canParse(address)) return address;
  throw input.bad('external_url', 'must be a web address');
}

/**
 * Absent lists become empty ones instead of being refused, and a listing has a demo unless
 * demo_enabled says otherwise.
 */
const readListingTexts = (input: Input): ListingTexts => ({
  title: input.text('title', { max: 120 }).trim(),
  tagline: input.text('tagline', { max: 300 }).trim(),
  useCases: input.has('use_cases') ? input.texts('use_cases', 5) : [],
  examples: (input.has('examples') ? input.records('examples', 5) : []).map((example) => ({
    prompt: example.text('prompt', { max: 500 }),
    answer: example.text('answer', { max: 1000 }),
  })),
  price: input.optionalText('price_display_text', { max: 120 }),
  website: readWebsite(input),
  hasDemo: input.optionalFlag('demo_enabled') ?? true,
});

/** Routes that work without a session. */
export const publicShowcase = new Hono<ApiEnv>()
  .get('/marketplace/listings', (c) => {
    const w = c.var.workspace;
    const all = searchListings(w, c.req.query('q') ?? '');
    // A missing or non-numeric offset becomes NaN and then 0, and a negative one is raised to 0.
    const offset = Math.max(0, Number(c.req.query('offset')) || 0);
    const limit = queryNumber(c, 'limit', 24, 100);
    const reader = findReader(c);
    // If readForeign yields nothing for a listing, flatMap drops it, so one listing cannot fail
    // the page. The page may then be shorter than the limit, while `total` still counts that
    // listing. Clients should therefore advance by the limit and not by the number of items
    // received.
    const items = all
      .slice(offset, offset + limit)
      .flatMap(
        (listing) => readForeign(() => describeListing(w, listing, getLanguage(c), reader)) ?? [],
      );
    return c.json({ ok: true, items, total: all.length });
  })
  .get('/marketplace/listings/:slug', (c) => {
    const w = c.var.workspace;
    const found = requireListingBySlug(w, c.req.param('slug'));
    const listing = describeListing(w, found, getLanguage(c), findReader(c));
    return c.json({ ok: true, listing });
  })
  .post('/demo/sessions', async (c) => {
    const w = c.var.workspace;
    const listingId = (await readInput(c)).text('listing_id', ID);
    // getVisitorId also sets the cookie, so it has to run before c.json builds the response.
    const visitor = { id: getVisitorId(c), address: remoteAddressOf(c) };
    const { id, token, turns, most } = openDemo(w, listingId, visitor);
    const { use_cases } = describeListing(w, requireVisibleListing(w, listingId), getLanguage(c));
    const demo = requireDemo(w, id);
    return c.json({
      ok: true,
      demo_session_id: id,
      claim_token: token,
      max_turns: most,
      turns_used: turns,
      starter_chips: use_cases,
      // The earlier messages, for visitors who come back to their demo.
      messages: readDemoMessages(w, demo).map(({ role, text }) => ({ role, text })),
      running_request_id: findRunningRequestId(w, demo),
    });
  })
  .post('/demo/turn', async (c) => {
    const input = await readInput(c);
    const message = {
      demoId: input.text('demo_session_id', ID),
      requestId: input.text('request_id', ID),
      text: input.text('message', { max: 10_000 }).trim(),
      language: getLanguage(c),
    };
    // answerDemo writes to Node's own response object, so Hono must not send a second response,
    // which is what the returned constant tells it. All input is read beforehand, while an error
    // can still become an ordinary error response.
    answerDemo(c.var.workspace, message, c.env.outgoing);
    return RESPONSE_ALREADY_SENT;
  });

/**
 * None of these handlers calls findReader, so a listing is described here without a reader.
 */
export const showcase = new Hono<ApiEnv>()
  .post('/marketplace/listings', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const listing = publishListing(w, input.text('source_bot_id', ID), readListingTexts(input));
    return c.json({ ok: true, listing: describeListing(w, listing, getLanguage(c)) }, 201);
  })
  .delete('/marketplace/listings/:slug', (c) => {
    withdrawListing(c.var.workspace, c.req.param('slug'));
    return c.json({ ok: true });
  })
  .post('/marketplace/listings/:slug/report', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const listing = requireListingBySlug(w, c.req.param('slug'));
    const comment = input.optionalText('comment', { max: 2000 }) ?? '';
    // The reason is checked while the arguments are evaluated, so an unknown one stops the request
    // before a report is made.
    reportListing(w, listing, input.oneOf('reason', reasons), comment);
    return c.json({ ok: true }, 201);
  })
  .post('/demo/claim', async (c) => {
    const input = await readInput(c);
    // Both values come from the answer of /demo/sessions. The id alone is not enough to claim a
    // conversation.
    const [id, token] = [input.text('demo_session_id', ID), input.text('claim_token', ID)];
    return c.json({ ok: true, imported_messages: claimDemo(c.var.workspace, id, token) });
  });
