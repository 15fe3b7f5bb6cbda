// The phone app has placed its native part on the page, and what leads to its server has to run before
// the client's own scripts; only a written script does. Browsers can wait until the page stands.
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
