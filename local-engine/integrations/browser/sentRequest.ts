import { decodeUrlPart } from '../../../src/engine/decodeUrlPart';
import { hashOf } from '../../base/ids';

/** A request that a page wants to send, as Chrome describes it. */
export interface PausedRequest {
  requestId: string;
  /** Empty for a request that may outlive its page, such as a beacon. */
  networkId?: string;
  frameId: string;
  resourceType: string;
  redirectedRequestId?: string;
  request: {
    method: string;
    url: string;
    headers: Record<string, string>;
    hasPostData?: boolean;
    postData?: string;
    postDataEntries?: { bytes?: string }[];
  };
}

export interface SentRequest {
  method: string;
  url: string;
  /** The text of the body. The contents of files are missing. */
  body: string;
  /** The address of the page or script that sends it, if the page tells that. */
  from: string;
  /** Whether it is a form that replaces its page, and not a request of a script. */
  isForm: boolean;
  /** Whether the page does not wait for a response, as with `navigator.sendBeacon()`. */
  isPing: boolean;
}

export function readRequest({ request, resourceType }: PausedRequest): SentRequest {
  const { method, url, headers, postData = '' } = request;
  return {
    ...{ method, url, body: postData, from: headers.Referer ?? '' },
    isForm: resourceType === 'Document' && method === 'POST',
    isPing: resourceType === 'Ping',
  };
}

/** A longer body is not searched for texts and words, because that would keep others waiting. */
const MAX_SEARCHED_LENGTH = 200_000;
export const isTooLong = ({ body }: Pick<SentRequest, 'body'>): boolean =>
  body.length > MAX_SEARCHED_LENGTH;

/** Forms with files separate their fields by a line that is new each time. */
function readContent({ method, url, body }: SentRequest): string {
  const [boundary = ''] = /^--[-\w]{10,}/.exec(body) ?? [];
  return `${method} ${url} ${boundary ? body.replaceAll(boundary, '--') : body}`;
}

/** Identifies the whole content of a request. */
export const getKey = (sent: SentRequest): string => hashOf(readContent(sent));

/**
 * Identifies the content without ids, numbers and times, which are new each time that a page
 * repeats a request. A site may have a number in its name.
 */
export function getPattern(sent: SentRequest): string {
  const content = isTooLong(sent)
    ? `${sent.method} ${sent.url.replace(/\d+/g, '0')} ${sent.body.length}`
    : readContent(sent)
        .replace(/(?:%[\da-f]{2})+/gi, decodeUrlPart)
        .replace(/[\w-]+/g, (word) => (/\d/.test(word) ? '0' : word));
  return hashOf(`${new URL(sent.url).host} ${content}`);
}
