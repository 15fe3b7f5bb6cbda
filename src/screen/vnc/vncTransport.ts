/*
 * Runs one VNC connection and gates its input. The client and the socket end separately, so the
 * socket's close event alone reports the end through `onClose`, and a client that disconnects
 * first merely closes the socket.
 */
import { openScreenSocket } from './screenSocket';
import type { OpenTransport } from './screenTransport';
import { closeVnc, openVnc } from './vncClient';
import { attachVncZoom } from './vncZoom';

/** Connects a VNC desktop to an element. Sends no input until `setInputEnabled(true)`. */
export const openVncTransport: OpenTransport = (options, { onReady, onClose }) => {
  const { target, path, controlled, wsTicket } = options;
  const socket = openScreenSocket(path, wsTicket);
  const client = openVnc(target, socket);
  client.dragViewport = !controlled;
  client.focusOnClick = controlled;
  client.qualityLevel = 6;
  client.compressionLevel = 2;
  // The transport events have no zoom callback, so zoom changes leave as a bubbling DOM event on
  // the target.
  const zoom = attachVncZoom(client, target, (z) =>
    target.dispatchEvent(new CustomEvent('seq61zoom', { bubbles: true, detail: { z } })),
  );
  let isInputOn = false;
  let isClosing = false;

  function setInputEnabled(isOn: boolean): void {
    isInputOn = isOn;
    client.viewOnly = !isOn;
    if (!isOn) client.blur();
  }

  client.addEventListener('connect', () => {
    // A connect that arrives after `disconnect()` must not turn input on.
    setInputEnabled(controlled && !isClosing);
    onReady();
  });
  client.addEventListener('disconnect', () => {
    isInputOn = false;
    if (!isClosing && socket.readyState === WebSocket.OPEN) socket.close();
  });
  socket.addEventListener('close', ({ code }) => onClose({ expected: isClosing, code }), {
    once: true,
  });

  return {
    setInputEnabled,
    sendKey(keysym, code, isDown) {
      const isOpen = socket.readyState === WebSocket.OPEN;
      if (isInputOn && !isClosing && isOpen) client.sendKey(keysym, code, isDown);
    },
    setZoom: (z, x, y) => zoom.set(z, x === undefined || y === undefined ? undefined : { x, y }),
    clearFrame() {
      client.viewOnly = true;
      client.blur();
      for (const canvas of target.querySelectorAll('canvas')) {
        // Resizing a canvas discards its bitmap, so the last picture is gone at once.
        canvas.width = 0;
        canvas.height = 0;
      }
    },
    disconnect() {
      if (isClosing) return;
      // Set before anything closes, so that the close event reports `expected: true` and a second
      // call returns early.
      isClosing = true;
      zoom.detach();
      setInputEnabled(false);
      closeVnc(client);
      // Covers CONNECTING (0) and OPEN (1); later states are already closing.
      if (socket.readyState <= WebSocket.OPEN) socket.close(1000);
    },
  };
};
