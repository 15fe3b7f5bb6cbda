// In the phone app, the connection to the server must be ready before the client's own scripts
// run. Only a script that `document.write` inserts runs early enough. In browsers the bridge can
// load after the page.
(function () {
  var style = '/mobile-bridge/tolva-mobile-bridge.css';
  var script = '/mobile-bridge/tolva-phone.js';
  if (window.NativePlatform) {
    document.write('<link rel="stylesheet" href="' + style + '" /><script src="' + script + '"></script>');
    return;
  }
  var add = function () {
    document.head.append(
      Object.assign(document.createElement('link'), { rel: 'stylesheet', href: style }),
      Object.assign(document.createElement('script'), { src: script }),
    );
  };
  var wait = window.requestIdleCallback || window.setTimeout;
  window.addEventListener('load', function () {
    setTimeout(wait, 2000, add);
  });
})();
