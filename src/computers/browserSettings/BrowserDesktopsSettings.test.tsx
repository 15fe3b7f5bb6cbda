import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { BrowserDesktopsSettings } from './BrowserDesktopsSettings';

const config = { features: {}, browserEngine: { kind: 'engine', idleTimeoutMinutes: 45 } };
const sent: unknown[] = [];
let patchStatus = 200;

beforeEach(() => {
  sent.length = 0;
  patchStatus = 200;
  vi.stubGlobal('fetch', async (path: string, init?: RequestInit) => {
    if (init?.method !== 'PATCH') return Response.json(path === '/api/config' ? config : {});
    sent.push(JSON.parse(String(init.body)));
    return Response.json({ ok: true }, { status: patchStatus });
  });
});
afterEach(cleanup);

it('offers the saved idle time among the usual ones, and saves a new one', async () => {
  render(inWorkspace(<BrowserDesktopsSettings />));
  const select = await screen.findByRole<HTMLSelectElement>('combobox');
  expect([...select.options].map(({ value }) => value)).toEqual([
    '5',
    '10',
    '15',
    '30',
    '45',
    '60',
    '0',
  ]);
  fireEvent.change(select, { target: { value: '0' } });
  expect(await screen.findByText('Saved')).toBeTruthy();
  expect(sent).toEqual([{ browserEngine: { idleTimeoutMinutes: null } }]);
  expect(select.value).toBe('0');
});

it('undoes a change that could not be saved', async () => {
  patchStatus = 500;
  render(inWorkspace(<BrowserDesktopsSettings />));
  const on = await screen.findByRole('switch', { name: 'Built-in browser' });
  on.focus();
  fireEvent.click(on);
  expect(on.getAttribute('aria-checked')).toBe('false');
  expect(await screen.findByText("Couldn't save. Try again.")).toBeTruthy();
  expect(on.getAttribute('aria-checked')).toBe('true');
  expect(document.activeElement).toBe(on);
});

it('rejects a proxy address that contains a password', async () => {
  render(inWorkspace(<BrowserDesktopsSettings />));
  const field = await screen.findByRole('textbox', { name: 'SOCKS5 proxy' });
  fireEvent.change(field, { target: { value: 'socks5://me:secret@host:1080' } });
  fireEvent.submit(field);
  expect((await screen.findByRole('alert')).textContent).toContain("aren't supported");
  expect(sent).toEqual([]);
});
