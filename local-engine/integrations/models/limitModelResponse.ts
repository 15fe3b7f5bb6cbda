import { limitResponse, MAX_TEXT_BYTES } from '../responseLimit';
import { ModelError } from './modelErrors';

/** Aborts the response of a model server if it is larger than any real answer. */
export const limitModelResponse = (response: Response): Response =>
  limitResponse(response, {
    text: MAX_TEXT_BYTES,
    fail: () => new ModelError('The server sent more at once than an answer can hold.'),
  });
