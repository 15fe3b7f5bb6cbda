/*
 * Runs `approveCloudQr` as a `useAction` action and turns a result other than `approved` into an
 * exception, so that the action ends as failed.
 */
import { useAction } from '../../shell/kit/useAction';
import { approvalErrors, approveCloudQr, type QrApproval } from './cloudQr';

class NotApproved extends Error {
  constructor(readonly reason: Exclude<QrApproval, 'approved'>) {
    super(reason);
  }
}

/** Approves the sign-in of a computer; the error is a text for `t()`. */
export function useApproval(token: string) {
  // Other exceptions carry no reason and get the general `error` text.
  const { running, run, error } = useAction(
    (failure) => approvalErrors[failure instanceof NotApproved ? failure.reason : 'error'],
  );
  const approve = () =>
    run('approve', async () => {
      const result = await approveCloudQr(token);
      if (result !== 'approved') throw new NotApproved(result);
    });
  return { isBusy: running !== null, error, approve };
}
