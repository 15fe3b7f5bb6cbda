import { loadWithTexts } from './loading/firstScreen';
import { loadOnce } from './loading/loadOnce';

const errorTexts = loadOnce(() => import('./errorTexts'));

/**
 * Like `engineErrorText`, for errors that can occur before the first screen is shown. It loads
 * the texts first.
 */
export async function describeError(error: unknown): Promise<string> {
  const { engineErrorText } = await loadWithTexts(errorTexts.load);
  return engineErrorText(error);
}
