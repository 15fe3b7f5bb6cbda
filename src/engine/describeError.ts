import { loadWithTexts } from './loading/firstScreen';
import { loadOnce } from './loading/loadOnce';

const errorTexts = loadOnce(() => import('./errorTexts'));

/** `engineErrorText` for what can fail before the first screen stands. */
export async function describeError(error: unknown): Promise<string> {
  const { engineErrorText } = await loadWithTexts(errorTexts.load);
  return engineErrorText(error);
}
