import { SharingNotice } from '../SharingNotice';
import { sharingErrorInfo } from '../sharingErrors';

/** Makes `useAction()` store the error code, from which `ErrorNotice` creates the text. */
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
