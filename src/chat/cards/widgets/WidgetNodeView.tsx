/*
 * Turns a tree of widget nodes into components. `WidgetNodeView` finds the component for a node by
 * its type, then renders the child nodes the same way and hands them over as `children`. The
 * component decides where they appear, or whether they appear at all. A type without a component
 * is replaced by a short note.
 */
import type { ComponentType, ReactNode } from 'react';
import type { WidgetNode } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { WidgetButton, WidgetListItem } from './WidgetButton';
import { WidgetChart } from './WidgetChart';
import { WidgetChoiceList } from './WidgetChoiceList';
import { WidgetContainer, WidgetFormNode } from './WidgetContainer';
import { WidgetDateTimeField } from './WidgetDateTimeField';
import { WidgetCheckbox, WidgetInput, WidgetSelect } from './WidgetFields';
import { WidgetTable } from './WidgetTable';
import { firstText } from './widgetProps';

/**
 * Import this with `import type` in the parts: this module imports the parts itself, and a type
 * import leaves no cycle at run time.
 */
export interface WidgetPartProps {
  node: WidgetNode;
  /**
   * Set from outside for the outermost node; nested nodes get false, so only one container can
   * show the root buttons.
   */
  isRoot?: boolean;
  children?: ReactNode;
}

function WidgetText({ node, children }: WidgetPartProps) {
  return (
    <span className={`widget-${node.type.toLowerCase()}`}>
      {firstText(node, 'text', 'value', 'label', 'title')}
      {children}
    </span>
  );
}

/**
 * Does not render `children`, so everything inside an unknown node is left out too. The type is
 * cut to 80 characters to keep the note short.
 */
function UnknownNode({ node }: WidgetPartProps) {
  const { t } = useI18n();
  const value0 = node.type.slice(0, 80);
  return (
    <p className="widget-note">
      {t('Этот элемент карточки не поддерживается: {value0}', { value0 })}
    </p>
  );
}

/**
 * Gives one map entry for each word: `'input textarea'` becomes `['input', Part]` and
 * `['textarea', Part]`.
 */
const mapTypes = (types: string, Part: ComponentType<WidgetPartProps>) =>
  types.split(' ').map((type) => [type, Part] as const);

/**
 * The types must be written in lower case, because the lookup lowercases the node's type. Where
 * several types share a component, it may check the type again, as `WidgetInput` does for
 * `textarea`.
 */
const componentsByType = new Map([
  ...mapTypes('text label title badge', WidgetText),
  ...mapTypes('chart', WidgetChart),
  ...mapTypes('choicelist', WidgetChoiceList),
  ...mapTypes('table', WidgetTable),
  ...mapTypes('daypicker timepicker', WidgetDateTimeField),
  ...mapTypes('input textarea', WidgetInput),
  ...mapTypes('checkbox', WidgetCheckbox),
  ...mapTypes('select', WidgetSelect),
  ...mapTypes('button', WidgetButton),
  ...mapTypes('form', WidgetFormNode),
  ...mapTypes('listviewitem', WidgetListItem),
  ...mapTypes('row column card section stack grid group list box root', WidgetContainer),
]);

export function WidgetNodeView({ node, isRoot = false }: WidgetPartProps) {
  const Part = componentsByType.get(node.type.toLowerCase()) ?? UnknownNode;
  return (
    <Part node={node} isRoot={isRoot}>
      {node.children.map((child, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: nodes are identified by their position
        <WidgetNodeView key={at} node={child} />
      ))}
    </Part>
  );
}
