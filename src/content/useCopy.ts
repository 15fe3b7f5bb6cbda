import { useTransientValue } from '../shell/kit/useTransientValue';
import { writeClipboardText } from './clipboard';

/** Copies a text. `isCopied` is true for a short time afterwards. */
export function useCopy(shownMs = 2000) {
  const [isCopied, showCopied] = useTransientValue<true>(shownMs);
  const copy = async (text: string): Promise<boolean> => {
    const isDone = await writeClipboardText(text);
    if (isDone) showCopied(true);
    return isDone;
  };
  return { isCopied: isCopied !== null, copy };
}
