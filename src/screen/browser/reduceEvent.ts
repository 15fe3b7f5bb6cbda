import { asList, asRecord, type RawRecord } from '../../engine/records/coerce';
import type { Size } from '../../shell/kit/zoomView';
import { cleanNotice } from './browserNotice';
import type { BrowserDownload, BrowserState, BrowserTab } from './browserState';
import { noControl } from './browserState';
import { safePageUrl, tabIdPattern } from './browserUrls';
import type { StopMode } from './liveStream';

export const itemIdPattern = /^[\w-]{1,64}$/;

const MAX_FRAME_LENGTH = 4_200_000;
const base64 = /^[a-z\d+/]+=*$/i;

export interface ReducedEvent {
  state: BrowserState;
  /** The sequence number of a frame that has to be acknowledged. */
  ack?: number;
  stop?: StopMode;
}

export const clipText = (value: unknown, length = 512): string =>
  typeof value === 'string' ? value.slice(0, length) : '';

const toNumber = (value: unknown): number =>
  typeof value === 'number' && Number.isFinite(value) ? value : 0;

function parseSize(width: unknown, height: unknown): Size | null {
  const size = { width: Math.round(toNumber(width)), height: Math.round(toNumber(height)) };
  return size.width > 0 && size.height > 0 ? size : null;
}

const parseId = (data: RawRecord): string | null => {
  const id = clipText(data.id, 64);
  return itemIdPattern.test(id) ? id : null;
};

function parseTab(value: unknown): BrowserTab[] {
  const { tabId, title, url, active } = asRecord(value);
  const id = clipText(tabId, 16);
  if (!tabIdPattern.test(id)) return [];
  return [{ tabId: id, title: clipText(title), url: safePageUrl(url), active: active === true }];
}

function showFrame(state: BrowserState, data: RawRecord): ReducedEvent {
  const ack = Number.isSafeInteger(data.seq) && Number(data.seq) > 0 ? Number(data.seq) : undefined;
  const picture = data.data;
  if (typeof picture !== 'string' || picture.length > MAX_FRAME_LENGTH || !base64.test(picture)) {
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
      viewport: state.viewport ?? parseSize(deviceWidth, deviceHeight),
    },
  };
}

function parseDialog(value: unknown) {
  const { type, message, defaultValue } = asRecord(value);
  if (typeof type !== 'string' || typeof message !== 'string') return null;
  return {
    type: clipText(type, 32),
    message: cleanNotice(message),
    defaultValue: clipText(defaultValue, 4096),
  };
}

function endWithError(state: BrowserState, data: RawRecord): ReducedEvent {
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
  const id = parseId(data);
  if (id === null) return state.downloads;
  const fileName = clipText(data.fileName, 255).replace(/[\\/]/g, '_') || 'download';
  const download = { id, fileName, sizeBytes: Math.max(0, toNumber(data.sizeBytes)) };
  return [download, ...state.downloads.filter((one) => one.id !== id)].slice(0, 8);
}

const parseOption = (value: unknown) => {
  if (typeof value === 'string') return { label: value.slice(0, 200), disabled: false };
  const { label, text, disabled } = asRecord(value);
  return { label: clipText(label ?? text, 200), disabled: disabled === true };
};

type EventReducer = (state: BrowserState, data: RawRecord) => Partial<BrowserState> | null;

const eventReducers: Record<string, EventReducer> = {
  ready(state, data) {
    const viewerId = clipText(data.viewerId, 128);
    if (!viewerId) return null;
    const isShown = state.frame !== null;
    const phase = isShown ? 'live' : 'waiting';
    const waitingReason = isShown ? null : 'starting';
    return { viewerId, phase, waitingReason, notice: null, retryable: false };
  },
  tabs: (_, data) => ({ tabs: asList(data.tabs).slice(0, 100).flatMap(parseTab) }),
  url: (_, data) => ({ url: safePageUrl(data.url) }),
  status: (state, data) => ({
    connected: data.connected === true,
    screencasting: data.screencasting === true,
    viewport: parseSize(data.viewportWidth, data.viewportHeight) ?? state.viewport,
  }),
  control(state, { held, owned, controlling, dialog }) {
    const control = {
      held: held === true,
      owned: owned === true,
      controlling: controlling === true,
      dialog: parseDialog(dialog),
    };
    const isNew = control.controlling && !state.control.controlling;
    return { control, inputHalted: !isNew && state.inputHalted };
  },
  waiting: (state, data) => ({
    phase: state.frame === null ? 'waiting' : state.phase,
    waitingReason: clipText(data.reason, 32) || 'starting',
  }),
  fileChooser(_, data) {
    const id = parseId(data);
    if (id === null) return null;
    return { fileChooser: { id, multiple: data.multiple === true, accept: clipText(data.accept) } };
  },
  fileChooserClosed: ({ fileChooser }, data) => ({
    fileChooser: fileChooser?.id === clipText(data.id, 64) ? null : fileChooser,
  }),
  selectPopup(_, data) {
    const id = parseId(data);
    if (id === null) return null;
    const options = asList(data.options).slice(0, 500).map(parseOption);
    const selectedIndex = Number.isInteger(data.selectedIndex) ? Number(data.selectedIndex) : -1;
    return { selectPopup: { id, options, selectedIndex } };
  },
  textField: (_, { isSecret }) => ({ textField: { isSecret: isSecret === true } }),
  selectPopupClosed: () => ({ selectPopup: null }),
  download: (state, data) => ({ downloads: addDownload(state, data) }),
};

/** Applies an event of the stream to the state. Ignores invalid and unknown events. */
export function reduceBrowserEvent(
  state: BrowserState,
  { event, data }: { event: string; data: string },
): ReducedEvent {
  let record: RawRecord;
  try {
    record = asRecord(JSON.parse(data));
  } catch {
    return { state };
  }
  if (event === 'frame') return showFrame(state, record);
  if (event === 'error') return endWithError(state, record);
  const change = Object.hasOwn(eventReducers, event) ? eventReducers[event]?.(state, record) : null;
  return { state: change ? { ...state, ...change } : state };
}
