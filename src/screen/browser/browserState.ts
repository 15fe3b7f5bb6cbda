import type { Size } from '../../shell/kit/zoomView';

/** The state of a bot's browser as the user sees it. */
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
  /**
   * The id that the engine has given to this window's connection. After a connection loss the
   * driver continues with the same id.
   */
  viewerId: string | null;
  /** The latest frame as a data URL. */
  frame: string | null;
  frameSeq: number;
  tabs: BrowserTab[];
  url: string;
  connected: boolean;
  screencasting: boolean;
  /** The page size in CSS pixels. Input uses the same coordinates. */
  viewport: Size | null;
  control: BrowserControl;
  waitingReason: string | null;
  /** The latest notice from the engine. */
  notice: string | null;
  retryable: boolean;
  fileChooser: BrowserFileChooser | null;
  selectPopup: BrowserSelectPopup | null;
  /** The text field that the user has pressed last. Each press creates a new object. */
  textField: { isSecret: boolean } | null;
  /** The newest first. */
  downloads: BrowserDownload[];
  /**
   * Set after input was not delivered. No more input is sent then, because it could hit the wrong
   * element.
   */
  inputHalted: boolean;
}

export interface BrowserControl {
  /** Whether a person is in control instead of the bot. */
  held: boolean;
  /** Whether that person is this user. */
  owned: boolean;
  /** Whether the engine accepts input from this window. */
  controlling: boolean;
  dialog: BrowserPageDialog | null;
}

export interface BrowserPageDialog {
  /** "alert", "confirm" or "prompt". Only a prompt has a text field. */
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
/**
 * Whether the engine has confirmed that no person is in control. False until its first control
 * event.
 */
export const isControlFree = ({ control }: BrowserState): boolean =>
  control !== noControl && !control.held;
export const hasFrame = ({ frame }: BrowserState): boolean => frame !== null;

const endedPhases = new Set(['none', 'error', 'busy', 'asleep']);
const waitingPhases = new Set(['connecting', 'reconnecting', 'waiting']);

/** No new frame arrives in these phases until the user reconnects. */
export const hasEnded = ({ phase }: BrowserState): boolean => endedPhases.has(phase);
export const isWaiting = ({ phase }: BrowserState): boolean => waitingPhases.has(phase);

/** Whether clicks and keys in this window reach the page. */
export const canInput = ({ control, inputHalted }: BrowserState): boolean =>
  control.controlling && !inputHalted;

/**
 * Whether the live page can be shown. The last frame stays during a short connection loss, so
 * that no other element appears under the pointer.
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
