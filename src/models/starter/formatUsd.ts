/**
 * Rounds to two decimals, so 0.5 becomes `$0.50`.
 */
export const formatUsd = (amount: number): string => `$${amount.toFixed(2)}`;
