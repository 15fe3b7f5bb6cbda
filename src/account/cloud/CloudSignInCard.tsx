import { useState } from 'react';
import { SignInSteps, type SignInStepsProps } from './SignInSteps';
import './CloudSignInCard.css';

/** Signs in with an e-mail address and the code that is sent to it. */
export function CloudSignInCard(
  props: Pick<SignInStepsProps, 'invite' | 'onConnected' | 'onNoInvite'>,
) {
  const [email, setEmail] = useState('');
  // Another address begins anew: an answer to the old one finds nobody.
  const [round, setRound] = useState(0);
  return (
    <SignInSteps
      key={round}
      {...props}
      email={email}
      isAgain={round > 0}
      onEmail={setEmail}
      onChangeEmail={() => setRound(round + 1)}
    />
  );
}
