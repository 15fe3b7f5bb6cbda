/*
 * Checks what remains of a widget tree or an HTML artifact sent by a bot. The widget tests cover
 * the removal of active nodes and properties, the limits on size and depth, and the fallback from
 * a node's properties to its direct fields. Strict comparisons prove that removed or missing
 * fields leave no key behind.
 */
import { describe, expect, it } from 'vitest';
import { normalizeHtmlArtifact, normalizeWidgetEnvelope, normalizeWidgetNode } from './widget';

/**
 * Adds a valid type so that the cases need to list just the fields under test.
 */
const propsOf = (node: object) => normalizeWidgetNode({ type: 'box', ...node })?.props;

describe('widget nodes', () => {
  it('removes active elements with their children', () => {
    // The type in capitals shows that the check ignores case, and the text inside that node must
    // not move up to the parent. The last two children fail for other reasons: one has no type,
    // the other is not a record. The root uses kind and id, the alternatives to type and ref.
    const node = normalizeWidgetNode({
      kind: 'column',
      id: 'root',
      children: [{ type: 'IFRAME', children: [{ type: 'text' }] }, { type: 'text' }, {}, 'text'],
    });
    expect(node).toStrictEqual({
      type: 'column',
      ref: 'root',
      props: {},
      children: [{ type: 'text', props: {}, children: [] }],
    });
  });

  it.each<[string, object, object]>([
    [
      'event handlers and styles are removed, except a known action',
      { props: { onClick: 'x', Style: 'x', srcDoc: 'x', onClickAction: ['a'], size: 2 } },
      { onClickAction: ['a'], size: 2 },
    ],
    [
      'nested records are removed',
      { props: { a: { b: 1 }, c: null, d: false } },
      { c: null, d: false },
    ],
    [
      'fields of the node itself are used if the properties lack them',
      { label: 'Mine', title: 'Own', onSubmitAction: { do: 1 }, props: { title: 'Given' } },
      { label: 'Mine', title: 'Given', onSubmitAction: { do: 1 } },
    ],
    ['fields with a wrong type are ignored', { label: { a: 1 }, value: null, options: 'a' }, {}],
  ])('filters the properties of a node: %s', (_case, node, props) => {
    expect(propsOf(node)).toStrictEqual(props);
  });

  it('limits the number of properties and children', () => {
    const props = Object.fromEntries(Array.from({ length: 90 }, (_, index) => [`p${index}`, 1]));
    // 80 of the 90 properties are kept. The label is a direct field of the node and is added after
    // that limit, which makes 81.
    expect(Object.keys(propsOf({ props, label: 'L' }) ?? {})).toHaveLength(81);
    const children = Array.from({ length: 120 }, () => ({ type: 'text' }));
    expect(normalizeWidgetNode({ type: 'box', children })?.children).toHaveLength(100);
  });

  it('ignores a "__proto__" property', () => {
    // JSON.parse creates an ordinary own property of this name, whereas an object literal would
    // set the prototype. The value is an array because a nested record would be dropped anyway,
    // and the test would then prove nothing.
    const node = JSON.parse('{"type": "box", "props": {"__proto__": [1]}}');
    expect(Object.getPrototypeOf(propsOf(node))).toBe(Object.prototype);
  });

  it('keeps at most 17 levels of nested nodes', () => {
    // The loop wraps the leaf in 19 boxes, so 20 levels go in. Depths 0 to 16 are kept, which
    // makes 17.
    let tree: object = { type: 'leaf' };
    for (let level = 0; level < 19; level += 1) tree = { type: 'box', children: [tree] };
    let levels = 0;
    for (let node = normalizeWidgetNode(tree); node; node = node.children[0] ?? null) levels += 1;
    expect(levels).toBe(17);
  });
});

it('rejects a widget without a valid root', () => {
  expect(normalizeWidgetEnvelope({ root: { type: 'script' }, rev: 1 })).toBeUndefined();
  // Even an empty array marks the widget as settled, because the code asks just for an object.
  expect(normalizeWidgetEnvelope({ root: { type: 'box' }, rev: 1, settled: [] })).toMatchObject({
    rev: 1,
    settled: true,
  });
});

describe('an HTML artifact', () => {
  // Blank HTML does not fall back to value: that field is read when html is not a text at all.
  it.each<[string, unknown, unknown]>([
    ['a height below the minimum', { html: ' <p> ', height: 50 }, { html: ' <p> ', height: 120 }],
    ['a height above the maximum', { value: '<p>', height: 9999 }, { html: '<p>', height: 720 }],
    ['HTML at the length limit', { html: 'x'.repeat(120_000) }, { html: 'x'.repeat(120_000) }],
    ['HTML above the length limit', { html: 'x'.repeat(120_001) }, undefined],
    ['blank HTML', { html: ' ', value: '<p>' }, undefined],
    ['text instead of a record', '<p>', undefined],
  ])('is validated: %s', (_case, sent, expected) => {
    expect(normalizeHtmlArtifact(sent)).toEqual(expected);
  });
});
