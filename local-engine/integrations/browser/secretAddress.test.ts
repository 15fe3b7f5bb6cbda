import { expect, test } from 'vitest';
import { hasCode, hasSecret } from './secretAddress';

test.each([
  'https://team.example/join/8f14e45fceea167a5a36dedd4bea2543',
  'https://docs.example/d/1qZtR7v_xK-4mPw9sLbY2cNfHjEoU6aD/edit',
  'https://meet.example/j/8123?pwd=Zk3v',
  'https://files.example/s/550e8400-e29b-41d4-a716-446655440000',
  'https://shop.example/back#access_token=ab12',
])('%s lets its reader in', (address) => {
  expect(hasSecret(address)).toBe(true);
});

test.each([
  'https://shop.example/electric-kettles-for-small-kitchens-2026?page=2',
  'https://shop.example/?gclid=Cj0KCQiA2b3eBhD9ARIsAGV&utm_source=newsletter20261230abc',
  'https://video.example/watch?v=dQw4w9WgXcQ',
  'https://shop.example/?country_code=DE',
  'https://shop.example/?zip_code=10115',
])('%s can be known to anybody', (address) => {
  expect([hasSecret(address), hasCode(address)]).toEqual([false, false]);
});
