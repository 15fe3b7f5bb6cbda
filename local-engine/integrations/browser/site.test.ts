/*
 * Checks how far a browser permission reaches, from a single port to a whole registered domain.
 */
import { expect, test } from 'vitest';
import { getAllowedSite } from './site';

test.each([
  ['http://localhost:3000/a', 'localhost:3000'],
  ['http://192.168.1.5:8080/', '192.168.1.5:8080'],
  ['http://nas.local:5000/', 'nas.local:5000'],
  ['http://localhost/', 'localhost'],
  ['https://www.shop.co.uk:8443/', 'shop.co.uk'],
  ['blob:http://localhost:3000/1', 'localhost:3000'],
  ['about:blank', ''],
])('a permission for %s covers “%s”', (address, site) => {
  expect(getAllowedSite(address)).toBe(site);
});
