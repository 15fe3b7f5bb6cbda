/*
 * Feeds the plain zoom toolbar from the zoom, stream and steering state of a browser picture. The
 * layout buttons appear only while the picture is live and the stream state has a viewer.
 */
import { useStore } from '../../shell/kit/useStore';
import { controlMode, hasViewer } from '../browser/browserState';
import type { BrowserStream } from '../browser/useBrowserStream';
import type { Steering } from '../browser/useSteering';
import { useViewportSwitch } from './useViewportSwitch';
import type { Zoom } from './useZoomPan';
import { ZoomToolbar } from './ZoomToolbar';

interface BrowserZoomToolbarProps {
  zoom: Zoom;
  stream: BrowserStream;
  steering: Steering;
  /** Whether the picture is the live page. Only then its layout can be changed. */
  isLive: boolean;
  testId: string;
  compact?: boolean;
}

export function BrowserZoomToolbar(props: BrowserZoomToolbarProps) {
  const { zoom, stream, steering, isLive, testId, compact } = props;
  const { driver, state } = stream;
  const isConnected = useStore(state, hasViewer);
  const isHeldElsewhere = useStore(state, (now) => controlMode(now) === 'held-elsewhere');
  // A successful layout change resets the zoom, since `onAfter` runs only then; a refused or
  // failed one leaves it alone.
  const viewport = useViewportSwitch({
    driver,
    isHeldElsewhere,
    onTake: steering.take,
    onAfter: zoom.reset,
  });
  // A running steering action also blocks the layout buttons. This value replaces the switch's own
  // `busy` when the props are spread below.
  const busy = viewport.busy || steering.running !== null;
  return (
    <ZoomToolbar
      zoom={zoom.zoom}
      onIn={zoom.stepIn}
      onOut={zoom.stepOut}
      onReset={zoom.reset}
      viewport={isLive && isConnected ? { ...viewport, busy } : undefined}
      {...{ testId, compact }}
    />
  );
}
