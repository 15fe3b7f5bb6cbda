import type { Message } from '../../engine/records/types';
import type { EngineState } from '../../shell/engineState/types';
import type { WorkspaceStore } from '../../shell/stores/types';
import { lazyNamed } from '../lazyNamed';
import { SecretRequestCard } from './SecretRequestCard';
import { SignInCard } from './SignInCard';

const InteractiveWidget = lazyNamed(
  () => import('./widgets/InteractiveWidget'),
  'InteractiveWidget',
);
const HtmlCard = lazyNamed(() => import('../../content/sandbox/HtmlCard'), 'HtmlCard');

export interface MessageExtrasProps {
  message: Message;
  engine: EngineState;
  wave: WorkspaceStore;
}

export function MessageExtras(props: MessageExtrasProps) {
  const { widget, html, signIn, secret } = props.message;
  return (
    <>
      {widget && <InteractiveWidget {...props} />}
      {html && <HtmlCard payload={html} />}
      {signIn && <SignInCard {...props} />}
      {secret && <SecretRequestCard {...props} />}
    </>
  );
}
