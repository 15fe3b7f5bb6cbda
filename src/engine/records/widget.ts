import {
  asCleanText,
  asRecord,
  asSentText,
  collect,
  cutText,
  hasFields,
  isFilledText,
  isNumber,
  nonEmptyText,
  type RawRecord,
} from './coerce';
import { takeNumbers } from './take';
import type { HtmlArtifact, WidgetEnvelope, WidgetNode } from './types';

const deepestLevel = 16;
const mostChildren = 100;
const mostProps = 80;
const longestHtml = 120_000;

const activeTypes = /^(script|iframe|object|embed)$/i;
const activeProps = /^(on(?!clickaction$)|dangerously|srcdoc|style)/i;

/** Members that a node may carry itself instead of in its `props`. */
const plainMembers = [
  'label',
  'title',
  'text',
  'value',
  'caption',
  'description',
  'placeholder',
  'name',
  'ref',
  'action',
  'url',
  'inputType',
  'defaultValue',
  'defaultChecked',
  'disabled',
  'submit',
  'allowOther',
  'variant',
  'multiple',
  'timeZone',
];
const structuredMembers = [
  'options',
  'data',
  'series',
  'columns',
  'rows',
  'onClickAction',
  'onSubmitAction',
  'confirm',
  'cancel',
  'xAxis',
];

const isObject = (value: unknown) => typeof value === 'object' && value !== null;

function readProps(node: RawRecord): RawRecord {
  const props: RawRecord = {};
  let count = 0;
  for (const [key, value] of Object.entries(asRecord(node.props))) {
    if (count >= mostProps) break;
    if (key === '__proto__' || activeProps.test(key)) continue;
    if (isObject(value) && !Array.isArray(value)) continue;
    props[key] = value;
    count += 1;
  }
  for (const key of plainMembers) {
    const value = node[key];
    if (value === undefined || value === null || isObject(value)) continue;
    if (!Object.hasOwn(props, key)) props[key] = value;
  }
  for (const key of structuredMembers) {
    if (isObject(node[key]) && !Object.hasOwn(props, key)) props[key] = node[key];
  }
  return props;
}

export function normalizeWidgetNode(value: unknown, depth = 0): WidgetNode | null {
  if (depth > deepestLevel) return null;
  const raw = asRecord(value);
  const type = nonEmptyText(raw.type ?? raw.kind);
  if (type === null || activeTypes.test(type)) return null;
  const node: WidgetNode = {
    type,
    props: readProps(raw),
    children: collect(raw.children, (child) => normalizeWidgetNode(child, depth + 1), mostChildren),
  };
  const ref = nonEmptyText(raw.ref ?? raw.id);
  if (ref) node.ref = ref;
  return node;
}

export function normalizeWidgetEnvelope(value: unknown): WidgetEnvelope | undefined {
  const raw = asRecord(value);
  const root = normalizeWidgetNode(raw.root);
  if (!root) return undefined;
  const widget: WidgetEnvelope = { root };
  takeNumbers(widget, raw, ['rev']);
  if (isObject(raw.settled)) widget.settled = true;
  return widget;
}

/** The markup stays as sent: it is only ever shown inside the sandbox. */
export function normalizeHtmlArtifact(value: unknown): HtmlArtifact | undefined {
  if (!hasFields(value)) return undefined;
  const html = typeof value.html === 'string' ? value.html : asSentText(value.value);
  if (html.length > longestHtml || !isFilledText(html)) return undefined;
  const artifact: HtmlArtifact = { html };
  const title = asCleanText(value.title);
  if (title) artifact.title = cutText(title, 160);
  if (isNumber(value.height)) artifact.height = Math.min(720, Math.max(120, value.height));
  return artifact;
}
