import { useI18n } from '../../../i18n/I18nProvider';
import { Button, type ButtonVariant } from '../../../shell/kit/Button';
import { CardButton, CardError } from '../CardFrame';
import { useActivation, useWidgetForm } from './WidgetForm';
import type { WidgetPartProps } from './WidgetNodeView';
import { actionRef, firstText, hasObjectProp } from './widgetProps';

const variants: readonly unknown[] = ['danger', 'secondary', 'ghost'];

export function WidgetButton({ node, children }: WidgetPartProps) {
  const { t } = useI18n();
  const { isDisabled } = useWidgetForm();
  const { error, pressed, press } = useActivation(node);
  const { variant, disabled, submit } = node.props;
  const submits = submit === true;
  const hasAction = submits || actionRef(node) !== '' || hasObjectProp(node, 'onClickAction');

  return (
    <>
      <CardButton
        type={submits ? 'submit' : 'button'}
        variant={variants.includes(variant) ? (variant as ButtonVariant) : 'primary'}
        className="widget-button"
        disabled={isDisabled || !hasAction || disabled === true}
        isPressed={pressed !== null}
        onClick={(event) => {
          // The form around it acts instead.
          if (!submits || !event.currentTarget.form) void press();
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
  const { error, press } = useActivation(node);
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
