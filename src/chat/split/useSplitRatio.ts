import { useState } from 'react';
import { deviceStorage } from '../../engine/deviceStorage';
import { EVEN_RATIO } from './layout';

const ratioKey = 'tolva.split70.ratio';

export function readRatio(): number {
  const ratio = Number.parseFloat(deviceStorage.read(ratioKey) ?? '');
  return ratio > 0 && ratio < 1 ? ratio : EVEN_RATIO;
}

/** The share of the stage that the chat has beside a second one, as the user last left it. */
export function useSplitRatio() {
  const [ratio, setRatio] = useState(readRatio);
  const keepRatio = (next: number) => {
    setRatio(next);
    deviceStorage.write(ratioKey, String(next));
  };
  return { ratio, setRatio, keepRatio };
}
