import { useTransientValue } from '../shell/kit/useTransientValue';

const COOLDOWN_MS = 5000;

/**
 * Returns whether the user still has to wait after too many requests, and a function that starts
 * the waiting time.
 */
export function useCooldown(): [isCooling: boolean, start: () => void] {
  const [isCooling, show] = useTransientValue<true>(COOLDOWN_MS);
  return [isCooling === true, () => show(true)];
}
