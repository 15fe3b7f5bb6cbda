/*
 * Reduces widgets and HTML artifacts from a bot to the fields that the interface can show. An
 * envelope needs a valid root, which is read recursively: each node filters its own properties,
 * then reads its children one level deeper. A rejected node takes its whole subtree with it, and a
 * rejected root rejects the envelope. HTML artifacts take a separate path that checks the length
 * and limits the height, but leaves the markup as it is.
 */
import { cutText } from '../shortenText';
import {
  asCleanText,
  asRecord,
  asSentText,
  collect,
  hasFields,
  isNonBlankText,
  isNumber,
  nonEmptyText,
  type RawRecord,
} from './coerce';
import { copyNumbers } from './copyFields';
import type { HtmlArtifact, WidgetEnvelope, WidgetNode } from './types';

/**
 * The root has depth 0, so 17 levels fit.
 */
const MAX_DEPTH = 16;
const MAX_CHILDREN = 100;
const MAX_PROPS = 80;
const MAX_HTML_LENGTH = 120_000;

const unsafeTypes = /^(script|iframe|object|embed)$/i;
/**
 * The lookahead spares onClickAction alone, in any letter case. Other names that start with "on"
 * are removed, including onSubmitAction, which therefore gets through just as a direct field of
 * the node.
 */
const unsafeProps = /^(on(?!clickaction$)|dangerously|srcdoc|style)/i;

/** Fields that a bot may write directly into a node of a widget, instead of into its `props`. */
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

/**
 * Entries of props come first and win over direct fields of the same name, even if their value is
 * null. Skipped entries do not count towards MAX_PROPS, and neither do the direct fields added
 * afterwards.
 */
function readProps(node: RawRecord): RawRecord {
  const props: RawRecord = {};
  let count = 0;
  for (const [key, value] of Object.entries(asRecord(node.props))) {
    if (count >= MAX_PROPS) break;
    // Assigning to this key would replace the prototype of props instead of adding a property.
    if (key === '__proto__' || unsafeProps.test(key)) continue;
    if (isObject(value) && !Array.isArray(value)) continue;
    props[key] = value;
    count += 1;
  }
  for (const key of plainMembers) {
    const value = node[key];
    if (value === undefined || value === null || isObject(value)) continue;
    if (!Object.hasOwn(props, key)) props[key] = value;
  }
  // The reverse of the loop above: these fields must hold an array or a record, so a text in
  // options is ignored.
  for (const key of structuredMembers) {
    if (isObject(node[key]) && !Object.hasOwn(props, key)) props[key] = node[key];
  }
  return props;
}

export function normalizeWidgetNode(value: unknown, depth = 0): WidgetNode | null {
  if (depth > MAX_DEPTH) return null;
  const raw = asRecord(value);
  // The field kind is consulted when type is null or undefined, not when type holds an unusable
  // value.
  const type = nonEmptyText(raw.type ?? raw.kind);
  if (type === null || unsafeTypes.test(type)) return null;
  const node: WidgetNode = {
    type,
    props: readProps(raw),
    children: collect(raw.children, (child) => normalizeWidgetNode(child, depth + 1), MAX_CHILDREN),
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
  copyNumbers(widget, raw, ['rev']);
  // The presence of a settled object is what marks the widget as answered. The answers are passed
  // on as sent.
  if (isObject(raw.settled)) {
    widget.settled = true;
    widget.answers = asRecord(raw.settled).values;
  }
  return widget;
}

/** The HTML is not cleaned, because it is shown only inside the sandbox. */
export function normalizeHtmlArtifact(value: unknown): HtmlArtifact | undefined {
  if (!hasFields(value)) return undefined;
  // A text in html is final, even a blank one, which then rejects the artifact.
  const html = typeof value.html === 'string' ? value.html : asSentText(value.value);
  // HTML that is too long is rejected as a whole. A cut could fall in the middle of a tag or
  // script.
  if (html.length > MAX_HTML_LENGTH || !isNonBlankText(html)) return undefined;
  const artifact: HtmlArtifact = { html };
  const title = asCleanText(value.title);
  if (title) artifact.title = cutText(title, 160);
  // Keeps the height between 120 and 720: 50 becomes 120 and 9999 becomes 720. Without a number
  // the field stays absent.
  if (isNumber(value.height)) artifact.height = Math.min(720, Math.max(120, value.height));
  return artifact;
}
