/*
 * Connects the error in redeem to the sharing notice and renders nothing without one. The caller
 * decides what a retry repeats, while trying another code resets redeem.
 */
import { SharingErrorNotice } from '../SharingNotice';
import type { Redeem } from './useRedeem';

interface RedeemErrorProps {
  redeem: Redeem;
  onRetry: () => void;
  onClose: () => void;
}

export function RedeemError({ redeem, onRetry, onClose }: RedeemErrorProps) {
  const { error, isCooling, reset } = redeem;
  return (
    error && (
      <SharingErrorNotice
        info={error}
        onTryOther={reset}
        onRetry={() => onRetry()}
        onClose={onClose}
        cooling={isCooling}
      />
    )
  );
}
