/*
 * Checks the three judgements about what tells a site who its visitor is: addresses meant for one
 * reader, values that name somebody, and labels that ask for a place. Each table holds inputs
 * beside the expected answer, and the same call runs for each row. Many rows come in near pairs
 * that differ in one detail, so a changed pattern shows which side it has moved. No browser is
 * needed, because the functions only work on strings.
 */
import { expect, test } from 'vitest';
import { isForOneReader, isPlace, namesSomebody } from './codes';

const shop = 'https://shop.example/';

// An empty second column means that the page names no public address. Then `pid=48213377` counts
// as a code, while `pid=practice-48213` is let through because a public address is known.
// `termin/48213377?pin=9917` passes the path check, since the public address has the same number,
// and is caught by `pin`. The two rows with `k7Qx93ab` differ only in whether the public address
// contains that parameter.
test.each<[address: string, publicAddress: string, boolean]>([
  ['join/8f14e45fceea167a5a36dedd4bea2543', '', true],
  ['rsvp/anna-meyer-4821', '', true],
  ['i/kQxWpLmZ', '', true],
  ['trip?ref=XKWPLM&name=Meyer', `${shop}trip`, true],
  ['termin?id=48213377&pin=9917', `${shop}termin`, true],
  ['termin/48213377?pin=9917', `${shop}termin/48213377`, true],
  ['confirm?email=anna@x.example&k=12ab9', '', true],
  ['back#access_token=abc', '', true],
  ['video?v=dQw4w9WgXcQ', `${shop}video?v=dQw4w9WgXcQ`, false],
  ['kettles/8213993481/red?ref=sr_1_3&qid=1767100000', `${shop}kettles/8213993481`, false],
  ['2026/12/green-tea?page=2&utm_source=letter4821', `${shop}2026/12/green-tea`, false],
  ['?gclid=Cj0KCQiA2b3eBhD9ARIsAGV&country_code=DE', shop, false],
  ['#/invite/8f14e45fceea', shop, true],
  ['sonne/room/412', '', true],
  ['termin/room/4821', `${shop}termin`, true],
  ['rooms/12345678?search_id=0c4b1c6e-7a57-4c1e-9b11-4f4f5c0b9a11', `${shop}rooms/12345678`, false],
  ['berlin/tom-vogt?pid=practice-48213', `${shop}berlin/tom-vogt`, false],
  ['dp/B08N5WRWNW/ref=sr_1_13?qid=1767100000', `${shop}Desk-Lamp/dp/B08N5WRWNW`, false],
  ['Rathaus/opening-hours?from=list', '', false],
  ['newsletter?na=profile&nk=12-8f14e45fce', `${shop}newsletter`, true],
  ['termin?booking=48213377', `${shop}termin`, true],
  ['leave?to=https%3A%2F%2Fteam.example%2Fin%3Fk%3D8f14e45fce', `${shop}leave`, true],
  ['pay?intent=pi_8f14e45fce', `${shop}pay`, true],
  ['album?k=kQxWpLmZ', `${shop}album`, true],
  ['guests?born=1980-02-01', `${shop}guests`, true],
  ['join#8f14e45fceea', `${shop}join`, true],
  ['room?in=2031-05-05&out=2031-05-07&adults=2&lang=en-US&sort=priceAsc', `${shop}room`, false],
  ['lamps?price=1000-2500&size=500&currency=EUR&q=USB+cable', `${shop}lamps`, false],
  ['dp/B08N5WRWNW?ref_=cm_sw_r_dp_8RRF1M0YS&msclkid=8f14e45fce', `${shop}dp/B08N5WRWNW`, false],
  ['album?k7Qx93ab=1', `${shop}album`, true],
  ['visit?pid=48213377', '', true],
  ['letters?mc_eid=8f14e45fce', '', true],
  ['album?48213377=1', `${shop}album`, true],
  ['album?k7Qx93ab=1', `${shop}album?k7Qx93ab=1`, false],
  ['form?address2=b&mp3player=on&filter[48213]=on&is_b2b=on', `${shop}form`, false],
  ['https://48213377.shop.example/', '', true],
  ['green-tea#comment-48213377', `${shop}green-tea`, false],
])(
  '%s of a page that search engines know as “%s” is for one reader: %s',
  (path, known, expected) => {
    // An absolute address in the first column replaces `shop`, which is how the row with a
    // subdomain works.
    expect(isForOneReader(new URL(path, shop).href, known)).toBe(expected);
  },
);

// Dates are judged by the clock: `05.05.31` means 2031, neither past nor more than ten years
// ahead, while `05.03.80` would be 2080 and so counts as past. `12 34 56 78` has eight digits, and
// seven are enough for a long number. `1 200 000 €` has seven too, but its groups of three mark it
// as an amount.
test.each([
  ['anna@x.example', true],
  ['01.02.1980', true],
  ['482133', true],
  ['XKWPLM', true],
  ['DE02 1203 0000 0000 2020 51', true],
  ['+7 (912) 345-67-89', true],
  ['06 12 34 56 78', true],
  ['12 34 56 78', true],
  ['05.03.80', true],
  ['05.05.31', false],
  ['05.05.2031 - 07.05.2031', false],
  ['Kiel Hauptbahnhof', false],
  ['2031-01-31', false],
  ['05.05.2031 09:05', false],
  ['1 200 000 €', false],
  ['250', false],
])('a site can know by “%s” who comes: %s', (value, expected) => {
  expect(namesSomebody(value)).toBe(expected);
});

test.each([
  ['Where are you going?', true],
  ['Wohin möchten Sie reisen?', true],
  ['¿Adónde quieres ir?', true],
  ['Où allez-vous ?', true],
  ['Куда вы едете?', true],
  ['Your postal code', true],
  ['Where do you live?', false],
  ['Your code', false],
  ['Your name', false],
])('“%s” asks for a place: %s', (name, expected) => {
  // The value has no "@", so the label alone decides here.
  expect(isPlace(name, 'Berlin')).toBe(expected);
});
