import { SharingNotice } from '../SharingNotice';
import { sharingErrorInfo } from '../sharingErrors';

/** For `useAction()`: its error is the code, which finds the text again. */
export const failureCode = (failure: unknown): string => sharingErrorInfo(failure).code;

export function FailureNotice({ code }: { code: string | null }) {
  return (
    code !== null && (
      <SharingNotice tone="error" testId={code}>
        {sharingErrorInfo(code).text}
      </SharingNotice>
    )
  );
}
