import { useEffect, useState } from 'react';
import { keepAwaitedCode, readAwaitedCode } from './awaitedCode';
import { SignInSteps, type SignInStepsProps } from './SignInSteps';
import './CloudSignInCard.css';

/** Signs in with an e-mail address and the code that is sent to it. */
export function CloudSignInCard(
  props: Pick<SignInStepsProps, 'invite' | 'isInLog' | 'onConnected' | 'onNoInvite'>,
) {
  const [email, setEmail] = useState(() => readAwaitedCode()?.email ?? '');
  // Another address begins anew: an answer to the old one finds nobody.
  const [round, setRound] = useState(0);
  // Whoever has come in by another way, or gone to another page of this one, begins anew.
  useEffect(() => () => keepAwaitedCode(null), []);
  return (
    <SignInSteps
      key={round}
      {...props}
      email={email}
      isAgain={round > 0}
      onEmail={setEmail}
      onChangeEmail={() => {
        keepAwaitedCode(null);
        setRound(round + 1);
      }}
    />
  );
}
