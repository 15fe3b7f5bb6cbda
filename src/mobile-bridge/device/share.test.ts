/*
 * Checks which incoming items the share adapter lists and what it passes to the share sheet, with
 * a fake plugin and sheet.
 */
import { expect, it, vi } from 'vitest';
import type { NativePlatform } from '../nativePlatform';
import { createShareAdapter } from './share';

it('lists items shared by other apps, except those that are too large', async () => {
  // The first item is exactly at the limit and the second one byte over it. The last two lack a
  // text id.
  const items = [
    { id: 'a', text: 'Hi', title: '', sizeBytes: 262_144_000 },
    { id: 'b', kind: 'file', sizeBytes: 262_144_001 },
    { id: 3 },
    null,
  ];
  const plugin = { getPendingSharedItems: async () => ({ items }) };
  const share = vi.fn(async () => {});
  const adapter = createShareAdapter({ plugin, share: { share } } as unknown as NativePlatform);
  expect(await adapter.getPendingIncomingShares()).toEqual([
    {
      id: 'a',
      kind: 'text',
      text: 'Hi',
      sizeBytes: 262_144_000,
      requiresExplicitAccountAndThreadConfirmation: true,
    },
  ]);
  // The empty title must not reach the sheet.
  expect(await adapter({ title: '', url: 'https://a.example' })).toBe(true);
  expect(share).toHaveBeenCalledWith({ url: 'https://a.example' });
});
