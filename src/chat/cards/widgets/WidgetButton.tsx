/*
 * Draws the two pressable parts of a widget, a button and a list row, each followed by the error
 * of its press. Both take their press handler from useNodeAction and are disabled together with
 * the form. They differ when there is no action: the button is disabled, while the row can be
 * pressed and then reports the problem.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { Button, type ButtonVariant } from '../../../shell/kit/Button';
import { CardButton, CardError } from '../CardFrame';
import { useNodeAction, useWidgetForm } from './WidgetForm';
import type { WidgetPartProps } from './WidgetNodeView';
import { firstText, getActionRef, hasObjectProp } from './widgetProps';

/**
 * A variant outside this list, including a missing one, becomes 'primary'.
 */
const variants: readonly unknown[] = ['danger', 'secondary', 'ghost'];

export function WidgetButton({ node, children }: WidgetPartProps) {
  const { t } = useI18n();
  const { isDisabled } = useWidgetForm();
  const { error, pressed, press } = useNodeAction(node);
  const { variant, disabled, submit } = node.props;
  // Only the boolean counts; the text 'true' does not make a submit button.
  const isSubmitButton = submit === true;
  // A submit button needs no ref of its own, because a surrounding form runs its action.
  const hasAction =
    isSubmitButton || getActionRef(node) !== '' || hasObjectProp(node, 'onClickAction');

  return (
    <>
      <CardButton
        type={isSubmitButton ? 'submit' : 'button'}
        variant={variants.includes(variant) ? (variant as ButtonVariant) : 'primary'}
        className="widget-button"
        disabled={isDisabled || !hasAction || disabled === true}
        isPressed={pressed !== null}
        onClick={(event) => {
          // A submit button triggers the action of its form instead.
          if (!isSubmitButton || !event.currentTarget.form) void press();
        }}
      >
        {firstText(node, 'label', 'title', 'text', 'value') || t('Выбрать')}
        {children}
      </CardButton>
      <CardError>{error}</CardError>
    </>
  );
}

export function WidgetListItem({ node, children }: WidgetPartProps) {
  const { isDisabled } = useWidgetForm();
  const { error, press } = useNodeAction(node);
  return (
    <>
      <Button
        className="widget-listviewitem"
        disabled={isDisabled || node.props.disabled === true}
        onClick={() => press()}
      >
        {firstText(node, 'label', 'title', 'text', 'value')}
        {children}
      </Button>
      <CardError>{error}</CardError>
    </>
  );
}
