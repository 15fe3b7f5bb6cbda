import { limitResponse, MAX_TEXT_BYTES } from '../responseLimit';
import { ModelError } from './modelErrors';

/**
 * Room for thousands of tool calls in one event, which take longer to handle than other JSON. Real
 * events are largest when a server repeats the definitions of all tools.
 */
const MAX_EVENT_VALUES = 100_000;

/** Aborts the response of a model server if it is larger than any real answer. */
export function limitModelResponse(response: Response): Response {
  // Some servers give their stream another type. It would count as one huge event.
  const isStream = /event-stream|ndjson/.test(response.headers.get('content-type') ?? '');
  return limitResponse(response, {
    text: MAX_TEXT_BYTES,
    ...(isStream && { values: MAX_EVENT_VALUES }),
    fail: () => new ModelError('The server sent more at once than an answer can hold.'),
  });
}
