import type { Request, Route } from 'playwright-core';
import { findPage } from './identifiedRequest';

const RESPONSE_TIMEOUT_MS = 10_000;

/** Whether the page still waits for the response. It never does for a beacon. */
export function isLive(route: Route): boolean {
  const request = route.request();
  const isGivenUp = request.failure() !== null && request.resourceType() !== 'ping';
  return !isGivenUp && !findPage(request)?.isClosed();
}

export type Changes = NonNullable<Parameters<Route['continue']>[0]>;

/** Returns the changes that give a repetition the content of the approved request. */
function copyContent(approved: Request, request: Request): Changes {
  const postData = approved.postDataBuffer();
  if (request.url() === approved.url() && request.postData() === approved.postData()) return {};
  const type = approved.headers()['content-type'];
  return {
    url: approved.url(),
    headers: { ...request.headers(), ...(type && { 'content-type': type }) },
    ...(postData && { postData }),
  };
}

/** Gives a repetition the response of the request that was sent, because the page may wait for it. */
async function copyResponse(sent: Request, repetition: Route): Promise<void> {
  try {
    const response = await sent.response();
    if (!response) throw new Error('There is no response.');
    const { 'content-encoding': _, ...headers } = response.headers();
    await repetition.fulfill({ status: response.status(), headers, body: await response.body() });
  } catch {
    await repetition.abort('aborted').catch(() => {});
  }
}

/**
 * Sends the approved content with one of the routes, and answers the others with its response. Waits
 * for the response, so that the page can show the result.
 */
export async function sendOnce(
  approved: Request,
  routes: Route[],
  send: (route: Route, changes: Changes) => Promise<void>,
): Promise<void> {
  const route = routes.find((one) => one.request() === approved) ?? routes.at(-1);
  if (!route) return;
  await send(route, copyContent(approved, route.request()));
  for (const one of routes) if (one !== route) void copyResponse(route.request(), one);
  const response = route.request().response();
  const timeout = new Promise((resolve) => setTimeout(resolve, RESPONSE_TIMEOUT_MS).unref());
  await Promise.race([response.catch(() => null), timeout]);
}
