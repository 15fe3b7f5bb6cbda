// The phone app has placed its native part on the page; browsers have none and end here. Only a
// written script runs before the client's own.
if (window.NativePlatform) {
  document.write(
    '<link rel="stylesheet" href="/mobile-bridge/tolva-mobile-bridge.css" />' +
      '<script src="/mobile-bridge/tolva-phone.js"></script>',
  );
}
