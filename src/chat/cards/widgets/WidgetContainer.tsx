/*
 * Draws the nodes that hold other nodes: plain containers and forms. Both show their title, their
 * children and the error of their own action, which runs through `useNodeAction`. A container at
 * the root also gets cancel and confirm buttons, while a form runs its action when it is
 * submitted.
 */
import type { FormEvent } from 'react';
import { cleanDisplayName } from '../../../i18n/botText';
import { useI18n } from '../../../i18n/I18nProvider';
import { CardButton, CardError } from '../CardFrame';
import { useNodeAction, useWidgetForm } from './WidgetForm';
import type { WidgetPartProps } from './WidgetNodeView';
import { firstText, hasObjectProp, widgetObjectProp, widgetTextProp } from './widgetProps';

/**
 * The keys are lower case because the node type is lowercased before the lookup. Types without an
 * entry are drawn as a plain column.
 */
const layouts = new Map([
  ['row', 'widget-row'],
  ['card', 'widget-column widget-card'],
]);

export function WidgetContainer({ node, isRoot, children }: WidgetPartProps) {
  // The hook is called here and its result handed down, because each call has its own id. With a
  // second call in `RootControls`, an error of its buttons would not appear in this container.
  const { error, ...activation } = useNodeAction(node);
  const title = widgetTextProp(node, 'title');
  const description = firstText(node, 'description', 'caption');
  return (
    <div className={layouts.get(node.type.toLowerCase()) ?? 'widget-column'}>
      {title && <strong>{title}</strong>}
      {description && <p className="widget-note">{description}</p>}
      {children}
      {isRoot && <RootControls node={node} {...activation} />}
      <CardError>{error}</CardError>
    </div>
  );
}

type RootControlsProps = Pick<WidgetPartProps, 'node'> &
  Omit<ReturnType<typeof useNodeAction>, 'error'>;

function RootControls({ node, pressed, press }: RootControlsProps) {
  const { t } = useI18n();
  const { isDisabled } = useWidgetForm();
  // The order of this list is the order on screen: cancel comes before confirm, however the node
  // lists them.
  const shown = (['cancel', 'confirm'] as const).filter((control) => hasObjectProp(node, control));
  if (shown.length === 0) return null;
  const labels = { confirm: t('Сохранить выбор'), cancel: t('Отмена') };
  return (
    <div className="server-card__actions">
      {shown.map((control) => (
        <CardButton
          key={control}
          variant={control === 'confirm' ? 'primary' : 'ghost'}
          disabled={isDisabled}
          isPressed={pressed === control}
          onClick={() => press(control)}
        >
          {cleanDisplayName(widgetObjectProp(node, control).label) || labels[control]}
        </CardButton>
      ))}
    </div>
  );
}

export function WidgetFormNode({ node, children }: WidgetPartProps) {
  const { error, press } = useNodeAction(node);
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load a new page.
    event.preventDefault();
    // Forms can be nested, and only the inner one must be submitted.
    event.stopPropagation();
    // No control is named, so this runs as `self`, unlike the root buttons, which pass `confirm`
    // or `cancel`.
    void press();
  };
  const title = widgetTextProp(node, 'title');
  return (
    <form className="widget-column" onSubmit={submit}>
      {title && <strong>{title}</strong>}
      {children}
      <CardError>{error}</CardError>
    </form>
  );
}
