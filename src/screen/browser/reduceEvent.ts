import { asList, asRecord, type RawRecord } from '../../engine/records/coerce';
import type { Size } from '../../shell/kit/zoomView';
import { safePageUrl, tabIdPattern } from './addresses';
import type { Stop } from './liveStream';
import { cleanNotice } from './notice';
import type { BrowserDownload, BrowserState, BrowserTab } from './types';
import { noControl } from './types';

export const itemIdPattern = /^[\w-]{1,64}$/;

const LONGEST_PICTURE = 4_200_000;
const base64 = /^[a-z\d+/]+=*$/i;

export interface Reduced {
  state: BrowserState;
  /** The picture that is to be confirmed. */
  ack?: number;
  stop?: Stop;
}

export const clipText = (value: unknown, length = 512): string =>
  typeof value === 'string' ? value.slice(0, length) : '';

const numberIn = (value: unknown): number =>
  typeof value === 'number' && Number.isFinite(value) ? value : 0;

function readSize(width: unknown, height: unknown): Size | null {
  const size = { width: Math.round(numberIn(width)), height: Math.round(numberIn(height)) };
  return size.width > 0 && size.height > 0 ? size : null;
}

const readId = (data: RawRecord): string | null => {
  const id = clipText(data.id, 64);
  return itemIdPattern.test(id) ? id : null;
};

function readTab(value: unknown): BrowserTab[] {
  const { tabId, title, url, active } = asRecord(value);
  const id = clipText(tabId, 16);
  if (!tabIdPattern.test(id)) return [];
  return [{ tabId: id, title: clipText(title), url: safePageUrl(url), active: active === true }];
}

function showFrame(state: BrowserState, data: RawRecord): Reduced {
  const ack = Number.isSafeInteger(data.seq) && Number(data.seq) > 0 ? Number(data.seq) : undefined;
  const picture = data.data;
  if (typeof picture !== 'string' || picture.length > LONGEST_PICTURE || !base64.test(picture)) {
    return { state, ack };
  }
  const { deviceWidth, deviceHeight } = asRecord(data.metadata);
  const format = data.format === 'png' ? 'png' : 'jpeg';
  return {
    ack,
    state: {
      ...state,
      phase: 'live',
      frame: `data:image/${format};base64,${picture}`,
      frameSeq: ack ?? state.frameSeq + 1,
      waitingReason: null,
      viewport: state.viewport ?? readSize(deviceWidth, deviceHeight),
    },
  };
}

function readDialog(value: unknown) {
  const { type, message, defaultValue } = asRecord(value);
  if (typeof type !== 'string' || typeof message !== 'string') return null;
  return {
    type: clipText(type, 32),
    message: cleanNotice(message),
    defaultValue: clipText(defaultValue, 4096),
  };
}

function endWithError(state: BrowserState, data: RawRecord): Reduced {
  const ended = { ...state, viewerId: null, control: noControl };
  if (data.asleep === true) {
    return {
      state: { ...ended, phase: 'asleep', notice: null, retryable: false },
      stop: 'final',
    };
  }
  const retryable = data.retryable === true;
  const phase = retryable ? 'reconnecting' : 'error';
  const notice = cleanNotice(data.message) || null;
  return { state: { ...ended, phase, notice, retryable }, stop: retryable ? 'retry' : 'final' };
}

function addDownload(state: BrowserState, data: RawRecord): BrowserDownload[] {
  const id = readId(data);
  if (id === null) return state.downloads;
  const fileName = clipText(data.fileName, 255).replace(/[\\/]/g, '_') || 'download';
  const download = { id, fileName, sizeBytes: Math.max(0, numberIn(data.sizeBytes)) };
  return [download, ...state.downloads.filter((one) => one.id !== id)].slice(0, 8);
}

const readOption = (value: unknown) => {
  if (typeof value === 'string') return { label: value.slice(0, 200), disabled: false };
  const { label, text, disabled } = asRecord(value);
  return { label: clipText(label ?? text, 200), disabled: disabled === true };
};

type Change = (state: BrowserState, data: RawRecord) => Partial<BrowserState> | null;

const changes: Record<string, Change> = {
  ready(state, data) {
    const viewerId = clipText(data.viewerId, 128);
    if (!viewerId) return null;
    const isShown = state.frame !== null;
    const phase = isShown ? 'live' : 'waiting';
    const waitingReason = isShown ? null : 'starting';
    return { viewerId, phase, waitingReason, notice: null, retryable: false };
  },
  tabs: (_, data) => ({ tabs: asList(data.tabs).slice(0, 100).flatMap(readTab) }),
  url: (_, data) => ({ url: safePageUrl(data.url) }),
  status: (state, data) => ({
    connected: data.connected === true,
    screencasting: data.screencasting === true,
    viewport: readSize(data.viewportWidth, data.viewportHeight) ?? state.viewport,
  }),
  control(state, { held, owned, controlling, dialog }) {
    const control = {
      held: held === true,
      owned: owned === true,
      controlling: controlling === true,
      dialog: readDialog(dialog),
    };
    const isNew = control.controlling && !state.control.controlling;
    return { control, inputHalted: !isNew && state.inputHalted };
  },
  waiting: (state, data) => ({
    phase: state.frame === null ? 'waiting' : state.phase,
    waitingReason: clipText(data.reason, 32) || 'starting',
  }),
  fileChooser(_, data) {
    const id = readId(data);
    if (id === null) return null;
    return { fileChooser: { id, multiple: data.multiple === true, accept: clipText(data.accept) } };
  },
  fileChooserClosed: ({ fileChooser }, data) => ({
    fileChooser: fileChooser?.id === clipText(data.id, 64) ? null : fileChooser,
  }),
  selectPopup(_, data) {
    const id = readId(data);
    if (id === null) return null;
    const options = asList(data.options).slice(0, 500).map(readOption);
    const selectedIndex = Number.isInteger(data.selectedIndex) ? Number(data.selectedIndex) : -1;
    return { selectPopup: { id, options, selectedIndex } };
  },
  textField: (_, { isSecret }) => ({ textField: { isSecret: isSecret === true } }),
  selectPopupClosed: () => ({ selectPopup: null }),
  download: (state, data) => ({ downloads: addDownload(state, data) }),
};

/** What an event of the stream changes. One that is damaged or unknown changes nothing. */
export function reduceBrowserEvent(
  state: BrowserState,
  { event, data }: { event: string; data: string },
): Reduced {
  let record: RawRecord;
  try {
    record = asRecord(JSON.parse(data));
  } catch {
    return { state };
  }
  if (event === 'frame') return showFrame(state, record);
  if (event === 'error') return endWithError(state, record);
  const change = Object.hasOwn(changes, event) ? changes[event]?.(state, record) : null;
  return { state: change ? { ...state, ...change } : state };
}
