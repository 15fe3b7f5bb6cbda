import { useTransientValue } from '../shell/kit/useTransientValue';

const COOLDOWN_MS = 5000;

/** After too many requests: whether it is still too early, and how the wait begins anew. */
export function useCooldown(): [isCooling: boolean, start: () => void] {
  const [isCooling, show] = useTransientValue<true>(COOLDOWN_MS);
  return [isCooling === true, () => show(true)];
}
