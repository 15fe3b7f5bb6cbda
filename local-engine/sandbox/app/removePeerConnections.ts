/**
 * Removes WebRTC from the window and from every frame that the app adds. The content security
 * policy does not cover it, and some browsers stop a page that tries to use it.
 *
 * Each frame has a window of its own, which only its own scripts can reach. So this function is
 * also sent there as text, to run before them, and may use nothing from outside itself.
 */
export function removePeerConnections(): void {
  for (const name of ['RTCPeerConnection', 'webkitRTCPeerConnection']) {
    Reflect.deleteProperty(window, name);
  }
  const code = encodeURIComponent(`(${removePeerConnections})()`);
  const firstScript = `<script src="data:text/javascript,${code}"></script>`;

  const frames = 'iframe, frame';

  function protect(frame: HTMLIFrameElement): void {
    const { src, srcdoc, parentNode, nextSibling } = frame;
    if (srcdoc && !srcdoc.startsWith(firstScript)) frame.srcdoc = firstScript + srcdoc;
    if (!src.startsWith('javascript:')) return;
    // Such a script has already run. Only a new window ends what it has begun.
    frame.removeAttribute('src');
    frame.remove();
    parentNode?.insertBefore(frame, nextSibling);
  }

  // Runs before a new frame loads its document.
  const observer = new MutationObserver((changes) => {
    for (const { type, target, addedNodes } of changes) {
      for (const node of type === 'attributes' ? [target] : addedNodes) {
        if (!(node instanceof Element)) continue;
        if (node.matches(frames)) protect(node as HTMLIFrameElement);
        for (const frame of node.querySelectorAll<HTMLIFrameElement>(frames)) protect(frame);
      }
    }
  });
  const watch = (root: Node) =>
    observer.observe(root, { childList: true, subtree: true, attributeFilter: ['src', 'srcdoc'] });
  watch(document);
  const { attachShadow } = Element.prototype;
  Element.prototype.attachShadow = function (options) {
    const root = attachShadow.call(this, options);
    watch(root);
    return root;
  };
}
