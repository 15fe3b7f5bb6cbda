import { expect, test } from 'vitest';
import { mailHtmlToText } from './mailHtmlToText';

test('converts an HTML e-mail to text with its links, symbols and table rows', () => {
  const html = `<html><head><title>Bill</title><style>p { color: red }</style></head><body>
    <h1>Ada &amp; Co</h1><p>It&#39;s <a href="https://shop.example/pay?id=7&amp;to=ada">your bill</a>:</p>
    <table><tr><td>Rent</td><td>1&nbsp;200 &euro;</td></tr><tr><td>Gas</td><td>30 &euro;</td></tr></table>
    <table><tr><td><table><tr><td><p>Thanks,</p><p>Ivan<br>Berlin</p></td></tr></table></td></tr></table>
    <img src="https://shop.example/seen.gif" alt="logo"><script>alert(1)</script></body></html>`;
  expect(mailHtmlToText(html)).toBe(
    "Ada & Co\n\nIt's your bill (https://shop.example/pay?id=7&to=ada):\n\nRent 1\u00a0200 €\nGas 30 €\n\nThanks,\n\nIvan\nBerlin",
  );
});

test('converts an HTML e-mail with extremely deep nesting', () => {
  expect(mailHtmlToText(`<p>Hello</p>${'<div>'.repeat(20_000)}deep`)).toMatch(/^Hello/);
});
