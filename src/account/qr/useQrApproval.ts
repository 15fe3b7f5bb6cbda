/*
 * Wraps the approval request in `useAction`, which supplies the running state and the error for
 * the caller's screen.
 */
import { useAction } from '../../shell/kit/useAction';
import { approvalErrors, approveCloudQr, type QrApproval } from './cloudQr';

/**
 * Carries the result through the throw, so that the callback of `useAction` can look up the
 * matching text.
 */
class ApprovalError extends Error {
  constructor(readonly reason: Exclude<QrApproval, 'approved'>) {
    super(reason);
  }
}

/** Approves the sign-in of a computer. `error` is a text for `t()`. */
export function useQrApproval(token: string) {
  const { running, run, error } = useAction(
    (failure) => approvalErrors[failure instanceof ApprovalError ? failure.reason : 'error'],
  );
  const approve = () =>
    run('approve', async () => {
      const result = await approveCloudQr(token);
      if (result !== 'approved') throw new ApprovalError(result);
    });
  return { isBusy: running !== null, error, approve };
}
