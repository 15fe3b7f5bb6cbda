// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { interceptDownloadLinks } from './interceptDownloadLinks';

it('downloads engine files itself, reports a failure, and ignores other links', async () => {
  const fetchFromServer = vi.fn(async () => new Response(null, { status: 404 }));
  const onFailure = vi.fn();
  interceptDownloadLinks(fetchFromServer, onFailure);
  // The `<i>` lets the test press a child of the link, which the handler has to trace back with
  // `closest('a')`.
  document.body.innerHTML = '<a href="/api/files/1" download="a.png"><i></i></a><a href="#x"></a>';
  const press = (what: string) => {
    const click = new MouseEvent('click', { bubbles: true, cancelable: true });
    // `dispatchEvent` returns false once a listener has called `preventDefault`, so false means
    // the download was taken over.
    return document.querySelector(what)?.dispatchEvent(click);
  };
  expect([press('i'), press('a[href="#x"]')]).toEqual([false, true]);
  expect(fetchFromServer).toHaveBeenCalledExactlyOnceWith('/api/files/1', expect.anything());
  // The 404 is handled after an `await`, hence the wait.
  await vi.waitFor(() => expect(onFailure).toHaveBeenCalledOnce());
});
