import { SharingNotice } from '../SharingNotice';
import { sharingErrorInfo } from '../sharingErrors';

/**
 * Returns the code of an error. Pass this function to `useAction()`, and the code that it stores
 * to `ErrorNotice`, which shows the text.
 */
export const getErrorCode = (failure: unknown): string => sharingErrorInfo(failure).code;

export function ErrorNotice({ code }: { code: string | null }) {
  return (
    code !== null && (
      <SharingNotice tone="error" testId={code}>
        {sharingErrorInfo(code).text}
      </SharingNotice>
    )
  );
}
