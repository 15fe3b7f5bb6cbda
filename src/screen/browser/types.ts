import type { Size } from '../../shell/kit/zoomView';

/** What the user sees of a bot's browser, and may do with it. */
export interface BrowserState {
  phase:
    | 'idle'
    | 'connecting'
    | 'waiting'
    | 'live'
    | 'reconnecting'
    | 'busy'
    | 'none'
    | 'denied'
    | 'asleep'
    | 'error';
  /** The engine's name for this viewer; with it a lost stream is taken up again. */
  viewerId: string | null;
  /** The last picture, as a data address. */
  frame: string | null;
  frameSeq: number;
  tabs: BrowserTab[];
  url: string;
  connected: boolean;
  screencasting: boolean;
  /** The size of the page in its own pixels, in which input is given. */
  viewport: Size | null;
  control: BrowserControl;
  waitingReason: string | null;
  /** The last thing that the engine had to say. */
  notice: string | null;
  retryable: boolean;
  fileChooser: BrowserFileChooser | null;
  selectPopup: BrowserSelectPopup | null;
  /** The field for a text that was pressed last; each press gives a new object. */
  textField: { isSecret: boolean } | null;
  /** The newest first. */
  downloads: BrowserDownload[];
  /** An input did not arrive: what follows could hit the wrong thing. */
  inputHalted: boolean;
}

export interface BrowserControl {
  /** A person holds control instead of the bot. */
  held: boolean;
  /** That person is this user. */
  owned: boolean;
  /** The input of this window is accepted now. */
  controlling: boolean;
  dialog: BrowserPageDialog | null;
}

export interface BrowserPageDialog {
  /** "prompt" asks for an answer. */
  type: string;
  message: string;
  defaultValue: string;
}

export interface BrowserTab {
  tabId: string;
  title: string;
  url: string;
  active: boolean;
}

export interface BrowserFileChooser {
  id: string;
  multiple: boolean;
  accept: string;
}

export interface BrowserSelectPopup {
  id: string;
  options: { label: string; disabled: boolean }[];
  selectedIndex: number;
}

export interface BrowserDownload {
  id: string;
  fileName: string;
  sizeBytes: number;
}

export const noControl: BrowserControl = {
  held: false,
  owned: false,
  controlling: false,
  dialog: null,
};

export const initialBrowserState: BrowserState = {
  phase: 'idle',
  viewerId: null,
  frame: null,
  frameSeq: 0,
  tabs: [],
  url: '',
  connected: false,
  screencasting: false,
  viewport: null,
  control: noControl,
  waitingReason: null,
  notice: null,
  retryable: false,
  fileChooser: null,
  selectPopup: null,
  textField: null,
  downloads: [],
  inputHalted: false,
};

export type ControlMode = 'controlling' | 'held-elsewhere' | 'watching';

export function controlMode({ control }: BrowserState): ControlMode {
  const { controlling, held, owned } = control;
  if (controlling) return 'controlling';
  return held && !owned ? 'held-elsewhere' : 'watching';
}

export const hasViewer = ({ viewerId }: BrowserState): boolean => viewerId !== null;
/** Whether the engine has said that nobody has control, and not only said nothing yet. */
export const isKnownFree = ({ control }: BrowserState): boolean =>
  control !== noControl && !control.held;
export const hasFrame = ({ frame }: BrowserState): boolean => frame !== null;

const ended = new Set(['none', 'error', 'busy', 'asleep']);
const waiting = new Set(['connecting', 'reconnecting', 'waiting']);

/** No picture comes any more unless somebody asks. */
export const hasEnded = ({ phase }: BrowserState): boolean => ended.has(phase);
export const isWaiting = ({ phase }: BrowserState): boolean => waiting.has(phase);

/** Whether clicks and keys of this window reach the page. */
export const canInput = ({ control, inputHalted }: BrowserState): boolean =>
  control.controlling && !inputHalted;

/**
 * Whether the page itself can be shown. A line that is lost for a moment leaves its last picture, so
 * that nothing else comes under the pointer meanwhile.
 */
export const hasLivePicture = ({ frame, phase }: BrowserState): boolean =>
  frame !== null && (phase === 'live' || phase === 'waiting' || phase === 'reconnecting');

export type MouseEventType = 'mousePressed' | 'mouseReleased' | 'mouseMoved' | 'mouseWheel';

export interface MouseInput {
  type: 'input_mouse';
  eventType: MouseEventType;
  x: number;
  y: number;
  button: 'left' | 'middle' | 'right' | 'none';
  clickCount?: number;
  modifiers: number;
  deltaX?: number;
  deltaY?: number;
}

export interface KeyInput {
  type: 'input_keyboard';
  eventType: 'keyDown' | 'keyUp' | 'char';
  key?: string;
  code?: string;
  modifiers?: number;
  windowsVirtualKeyCode?: number;
  text?: string;
}

export type BrowserInput = MouseInput | KeyInput;
export type BrowserInputBatch = { type: 'input_batch'; events: BrowserInput[] };

export type ToolbarRequest =
  | { type: 'back' | 'forward' | 'reload' | 'restart' }
  | { type: 'navigate'; url: string }
  | { type: 'tab-new'; url?: string }
  | { type: 'tab-select' | 'tab-close'; tabId: string };
