/*
 * Checks that bold and code marks become elements while single stars, an unpaired ** and HTML stay
 * plain text.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, it } from 'vitest';
import { renderInlineEmphasis } from './renderInlineEmphasis';

it('renders only bold text and code, and escapes HTML', () => {
  const html = renderToStaticMarkup(renderInlineEmphasis('**a** __b__ `c**` <i>*d* 2 ** 3'));
  expect(html).toBe('<strong>a</strong> <strong>b</strong> <code>c**</code> &lt;i&gt;*d* 2 ** 3');
});
