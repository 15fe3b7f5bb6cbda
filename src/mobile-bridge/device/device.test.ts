// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { NativePlatform, TolvaMobileNative } from '../nativePlatform';
import { createBiometricsAdapter } from './biometrics';
import { createFilesAdapter } from './files';
import { createHapticsAdapter } from './haptics';
import { createMicrophoneAdapter } from './microphone';
import { createShareAdapter } from './share';

// One test stores the haptics setting as off, so the storage is emptied before each test. Reduced
// motion is off unless a test replaces this stub.
beforeEach(() => {
  localStorage.clear();
  vi.stubGlobal('matchMedia', () => ({ matches: false }));
});
// Restores matchMedia, MediaRecorder and navigator, so that a fake from one test does not reach
// the next.
afterEach(() => vi.unstubAllGlobals());

/**
 * The plugin resolves with the answer, or rejects if it is an Error. The mock is handed out beside
 * the adapter's methods for checks on its calls.
 */
const withFinger = (answer: object | Error) => {
  const authenticateBiometric = vi.fn(async () => {
    if (answer instanceof Error) throw answer;
    return answer;
  });
  const plugin = { authenticateBiometric } as unknown as TolvaMobileNative;
  return { ...createBiometricsAdapter(plugin), authenticateBiometric };
};

// Each row holds the plugin's answer and the expected result. An explicit fallbackRequired of
// false is kept on failure, while a missing one depends on whether the user cancelled.
it.each([
  [
    { ok: true, fallbackRequired: true },
    { ok: true, fallbackRequired: false },
  ],
  [{ ok: false }, { ok: false, fallbackRequired: true }],
  [
    { ok: false, cancelled: true },
    { ok: false, fallbackRequired: false },
  ],
  [
    { ok: false, fallbackRequired: false },
    { ok: false, fallbackRequired: false },
  ],
  [new Error(), { ok: false, fallbackRequired: true, reason: 'biometric_unavailable' }],
])('reads the biometric result %o', async (answer, expected) => {
  expect(await withFinger(answer).unlockLocalScreen('')).toEqual(expected);
});

it('asks for biometrics only for a valid challenge, and never replaces the server check', async () => {
  const finger = withFinger({ ok: true });
  const ids = { challengeId: 'a', payloadSha256: 'b', userId: 'c', singleUseNonce: 'd' };
  const challenge = { ...ids, actionSummary: 'Send', expiresAt: Date.now() + 60_000 };
  // One challenge is missing, one has a blank id and one has just expired.
  for (const bad of [null, { ...challenge, userId: '' }, { ...challenge, expiresAt: Date.now() }]) {
    const { status } = await finger.confirmC9Action(bad);
    expect(status).toBe('hold_missing_c9_contract');
  }
  // This must come before the valid challenge below, which does call the plugin.
  expect(finger.authenticateBiometric).not.toHaveBeenCalled();
  expect(await finger.confirmC9Action(challenge)).toEqual({
    status: 'ui_unlocked_awaiting_server_c9',
    biometryVerified: true,
    substitutesServerC9: false,
  });
  expect(finger.authenticateBiometric).toHaveBeenCalledWith({ reason: 'Confirm action: Send' });
});

it('vibrates only if the user setting and the reduced-motion setting allow it', async () => {
  const impact = vi.fn(async () => {});
  // Both effects share one mock, and each new adapter reads the stored setting again.
  const create = () => createHapticsAdapter({ impact, notify: impact });
  const haptics = create();
  await haptics.impact('HEAVY');
  // Styles are matched by exact case, so 'HEAVY' counts as unknown and becomes 'light'.
  expect(impact).toHaveBeenLastCalledWith('light');
  vi.stubGlobal('matchMedia', () => ({ matches: true }));
  await haptics.impact('heavy');
  haptics.setEnabled(false);
  vi.stubGlobal('matchMedia', () => ({ matches: false }));
  // Motion is allowed again and the adapter is new, so only the stored setting can block this
  // call.
  await create().impact('heavy');
  expect(impact).toHaveBeenCalledOnce();
});

/**
 * Keeps files in a map from full path to content, which lets a test look at the paths the adapter
 * chose.
 */
function filesInMemory() {
  const stored = new Map<string, string>();
  const write = async (path: string, data: string) => void stored.set(path, data);
  const read = async (path: string) => {
    const data = stored.get(path);
    if (data === undefined) throw new Error('no such file');
    return data;
  };
  const files: NativePlatform['files'] = {
    // Fails as if the folder were already there, which must not stop an attachment from being
    // stored.
    makeFolder: () => Promise.reject(new Error('exists')),
    writeBase64: write,
    writeText: write,
    readBase64: read,
    readText: read,
    list: async (folder) =>
      [...stored.keys()]
        .filter((path) => path.startsWith(`${folder}/`))
        .map((path) => path.slice(folder.length + 1)),
  };
  return { stored, adapter: createFilesAdapter(files) };
}

it('stores attachments by account scope and never uses a file name as a path', async () => {
  const { stored, adapter } = filesInMemory();
  const file = { fileName: '../../a.txt', base64Data: 'YQ==', sizeBytes: 1 };
  const own = await adapter.stagePrivateAttachment({ ...file, accountScope: 'me/x y' });
  await adapter.stagePrivateAttachment({ ...file, accountScope: '..' });
  // Each attachment takes two paths, one for its data and one for its metadata, so two attachments
  // give four folders. The scope '..' ends up in 'default'.
  expect([...stored.keys()].map((path) => path.split('/').slice(0, -1).join('/'))).toEqual([
    'tolva-outbox-blobs/me_x_y',
    'tolva-outbox-blobs/me_x_y',
    'tolva-outbox-blobs/default',
    'tolva-outbox-blobs/default',
  ]);
  expect(await adapter.listScopedAttachments('me/x y')).toEqual([own]);
  expect(await adapter.readPrivateAttachmentBase64('me/x y', own.opaqueRef)).toBe('YQ==');
  // The slashes break the pattern for references, so the result is null before a path is built.
  expect(await adapter.readPrivateAttachmentBase64('me/x y', 'att_/../x')).toBeNull();
  // NaN needs its own case because it is not greater than the limit either. The last value is one
  // byte over the limit.
  for (const sizeBytes of [0, Number.NaN, 262_144_001]) {
    const staging = adapter.stagePrivateAttachment({ ...file, sizeBytes });
    await expect(staging).rejects.toThrow('ERR_ATTACHMENT_SIZE_LIMIT');
  }
});

it('lists items shared by other apps, except those that are too large', async () => {
  // The first item is exactly at the limit and stays, and the second is one byte over. The other
  // two have no text as id.
  const items = [
    { id: 'a', text: 'Hi', title: '', sizeBytes: 262_144_000 },
    { id: 'b', kind: 'file', sizeBytes: 262_144_001 },
    { id: 3 },
    null,
  ];
  const plugin = { getPendingSharedItems: async () => ({ items }) };
  const share = vi.fn(async () => {});
  const adapter = createShareAdapter({ plugin, share: { share } } as unknown as NativePlatform);
  expect(await adapter.getPendingIncomingShares()).toEqual([
    {
      id: 'a',
      kind: 'text',
      text: 'Hi',
      sizeBytes: 262_144_000,
      requiresExplicitAccountAndThreadConfirmation: true,
    },
  ]);
  // The adapter is called as a function here, and the empty title is dropped before the sheet
  // opens.
  expect(await adapter({ title: '', url: 'https://a.example' })).toBe(true);
  expect(share).toHaveBeenCalledWith({ url: 'https://a.example' });
});

/**
 * Replaces the browser's MediaRecorder. It supports only audio/mp4, so the adapter has to pass
 * over its first choice, WebM.
 */
class TestRecorder extends EventTarget {
  static isTypeSupported = (type: string) => type === 'audio/mp4';
  state = 'inactive';
  ondataavailable: (event: { data: Blob }) => void = () => {};
  readonly mimeType: string;
  constructor(_: MediaStream, { mimeType = '' }: MediaRecorderOptions) {
    super();
    this.mimeType = mimeType;
  }
  start(): void {
    this.state = 'recording';
  }
  /**
   * Hands over the data first and sends the stop event a microtask later, so the event arrives
   * after this call has returned.
   */
  stop(): void {
    this.state = 'inactive';
    this.ondataavailable({ data: new Blob(['sound']) });
    queueMicrotask(() => this.dispatchEvent(new Event('stop')));
  }
}

it('records one message at a time and releases the microphone', async () => {
  const stop = vi.fn();
  const getUserMedia = vi.fn(async () => ({ getTracks: () => [{ stop }] }));
  vi.stubGlobal('MediaRecorder', TestRecorder);
  // The stubs must be in place before the adapter is created, because it checks for recording
  // support at once.
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } });
  const microphone = createMicrophoneAdapter();
  await expect(microphone.stopRecording()).rejects.toThrow('ERR_NOT_RECORDING');
  // The second call arrives while the first still waits for the microphone, and must join it
  // instead of opening another capture.
  await Promise.all([microphone.startRecording(), microphone.startRecording()]);
  expect(getUserMedia).toHaveBeenCalledOnce();
  const sound = await microphone.stopRecording();
  // The text 'sound' has five bytes, which gives the expected size.
  expect(sound).toMatchObject({ mimeType: 'audio/mp4', sizeBytes: 5, base64Data: btoa('sound') });
  expect([microphone.getState(), stop.mock.calls.length]).toEqual(['idle', 1]);
  // Only the next request is refused, which must leave the adapter in the denied state.
  getUserMedia.mockRejectedValueOnce(new Error('no'));
  await expect(microphone.startRecording()).rejects.toThrow('ERR_MICROPHONE_DENIED');
  expect(microphone.getState()).toBe('denied');
});
