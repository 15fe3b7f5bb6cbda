import { scaleTimeout } from '../base/scaleTimeout';

/**
 * Posts JSON to a server that the operator of this engine has chosen. Returns the response without
 * its body, or null if nobody answers.
 */
export async function sendToOperator(
  url: string,
  body: string,
  headers: Record<string, string> = {},
): Promise<Response | null> {
  const response = await fetch(url, {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...headers },
    body,
    redirect: 'error',
    signal: AbortSignal.timeout(scaleTimeout(10_000)),
  }).catch(() => null);
  await response?.body?.cancel();
  return response;
}
