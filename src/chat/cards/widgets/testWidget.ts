/*
 * Builds a normalised widget for the tests and throws if the normaliser rejects it.
 */
import { normalizeWidgetEnvelope } from '../../../engine/records/widget';

export function readWidget(root: object) {
  const widget = normalizeWidgetEnvelope({ root, rev: 3 });
  if (!widget) throw new Error('The engine client takes no such widget.');
  return widget;
}
