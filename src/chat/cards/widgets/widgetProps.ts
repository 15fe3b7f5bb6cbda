/*
 * Reads the untyped properties of widget nodes as texts, objects, lists, options and field values.
 * Values of an unexpected type give an empty result instead of an error, so the components can
 * draw without checking them. `readInitialValues` collects the defaults by name, and the fields
 * look up their value with `fieldName`, which prefers the same name.
 */
import {
  asList,
  asRecord,
  collect,
  hasFields,
  isRecord,
  type RawRecord,
} from '../../../engine/records/coerce';
import type { WidgetNode } from '../../../engine/records/types';
import { cleanDisplayName } from '../../../i18n/botText';

/**
 * For stored values and keys: unlike `widgetTextProp` it accepts booleans and leaves the text
 * unchanged. Null, objects and lists give `''`.
 */
export const scalarText = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean'
    ? String(value)
    : '';

const isText = (value: unknown): value is string | number =>
  typeof value === 'string' || typeof value === 'number';

/** Reads a property as display text. */
export function widgetTextProp({ props }: WidgetNode, key: string): string {
  const value = props[key];
  return isText(value) ? cleanDisplayName(String(value)) : '';
}

/** Returns the first of these properties that is not empty. */
export const firstText = (node: WidgetNode, ...keys: string[]): string =>
  keys.map((key) => widgetTextProp(node, key)).find(Boolean) ?? '';

export const widgetObjectProp = ({ props }: WidgetNode, key: string): RawRecord =>
  asRecord(props[key]);

export const hasObjectProp = ({ props }: WidgetNode, key: string): boolean => hasFields(props[key]);

export const widgetListProp = ({ props }: WidgetNode, key: string): readonly unknown[] =>
  asList(props[key]);

/** The name under which the field's value is sent. The engine expects exactly this name. */
export const fieldName = ({ props, ref }: WidgetNode, fallback: string): string =>
  (typeof props.name === 'string' && props.name) || ref || fallback;

/** Returns the reference by which the engine recognises the clicked node. */
export const getActionRef = ({ ref, props }: WidgetNode): string =>
  ref || (typeof props.action === 'string' ? props.action : '');

export type WidgetValues = Record<string, unknown>;

/**
 * Visits a node before its children. If two nodes have the same name, the later one overwrites the
 * earlier.
 */
export function readInitialValues(root: WidgetNode): WidgetValues {
  const values: WidgetValues = {};
  const visit = ({ props, children }: WidgetNode): void => {
    const { name, defaultValue, defaultChecked } = props;
    // `??` skips only null and undefined, so false, 0 and `''` remain valid defaults. A null
    // default ends up as undefined, and the node gets no entry.
    const value = defaultChecked ?? defaultValue ?? undefined;
    if (typeof name === 'string' && name && value !== undefined) {
      Object.assign(values, { [name]: value });
    }
    children.forEach(visit);
  };
  visit(root);
  return values;
}

export interface ChoiceOption {
  value: string;
  label: string;
  description?: string;
  disabled?: true;
}

/**
 * Returns null for an option without a usable value. `'a'` and `{ id: 'a' }` both give value and
 * label `'a'`, and a value of 0 becomes `'0'`.
 */
function readOption(option: unknown): ChoiceOption | null {
  if (isText(option)) {
    const text = String(option);
    return text ? { value: text, label: text } : null;
  }
  if (!isRecord(option)) return null;
  const { value, id, label, description, disabled } = option;
  // `id` is used only if `value` is not text or a number; an empty `value` rejects the option even
  // if there is an `id`.
  const key = isText(value) ? String(value) : typeof id === 'string' ? id : '';
  if (!key) return null;
  // Optional fields are added only if they have the right type: `disabled: 'true'` does not
  // disable the option.
  return {
    value: key,
    label: isText(label) ? String(label) : key,
    ...(typeof description === 'string' && { description }),
    ...(disabled === true && { disabled }),
  };
}

/**
 * The default limit serves the choice list; the select field passes a higher one.
 */
export const widgetChoiceOptions = (node: WidgetNode, limit = 30): ChoiceOption[] =>
  collect(node.props.options, readOption, limit);
