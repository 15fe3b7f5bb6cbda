import type { TolvaMobileNative } from '../nativePlatform';

interface BiometricUnlockResult {
  ok: boolean;
  /**
   * True if the phone could not check a fingerprint or face, so that the user must unlock the
   * screen in another way.
   */
  fallbackRequired: boolean;
  reason?: string;
}

/** An action that requires a confirmation by the server. */
interface C9Challenge {
  challengeId: string;
  payloadSha256: string;
  userId: string;
  singleUseNonce: string;
  expiresAt: number;
  actionSummary: string;
}

function isComplete(challenge: C9Challenge | null | undefined): challenge is C9Challenge {
  if (!challenge) return false;
  const { challengeId, payloadSha256, userId, singleUseNonce, expiresAt } = challenge;
  const hasTexts = [challengeId, payloadSha256, userId, singleUseNonce].every(Boolean);
  return hasTexts && Number.isFinite(expiresAt) && expiresAt > Date.now();
}

export function createBiometricsAdapter(plugin: TolvaMobileNative) {
  async function unlockLocalScreen(reason: unknown): Promise<BiometricUnlockResult> {
    const prompt = String(reason || 'Unlock Tolva').slice(0, 140);
    try {
      const response = await plugin.authenticateBiometric({ reason: prompt });
      const ok = Boolean(response.ok);
      return {
        ok,
        fallbackRequired: !ok && Boolean(response.fallbackRequired ?? !response.cancelled),
        ...(response.reason && { reason: response.reason }),
      };
    } catch {
      return { ok: false, fallbackRequired: true, reason: 'biometric_unavailable' };
    }
  }

  return {
    isAvailable: () =>
      plugin.biometricStatus().catch(() => ({ available: false, biometryType: 'none' })),
    unlockLocalScreen,

    /**
     * Asks for a fingerprint or face before a protected action. This only unlocks the screen. The
     * server still requires its own confirmation.
     */
    async confirmC9Action(challenge: C9Challenge | null | undefined) {
      const result = (status: string, biometryVerified = false) => ({
        status,
        biometryVerified,
        substitutesServerC9: false,
      });
      if (!isComplete(challenge)) return result('hold_missing_c9_contract');
      const { ok } = await unlockLocalScreen(`Confirm action: ${challenge.actionSummary ?? ''}`);
      return ok ? result('ui_unlocked_awaiting_server_c9', true) : result('cancelled');
    },
  };
}
