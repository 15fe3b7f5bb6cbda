import { useState } from 'react';
import { deviceStorage } from '../../engine/deviceStorage';

export const EVEN_RATIO = 0.5;
const ratioKey = 'tolva.split70.ratio';

export function readSplitRatio(): number {
  const ratio = Number.parseFloat(deviceStorage.read(ratioKey) ?? '');
  return ratio > 0 && ratio < 1 ? ratio : EVEN_RATIO;
}

/** The main chat's share of the width next to a second chat. The user's last setting is kept. */
export function useSplitRatio() {
  const [ratio, setRatio] = useState(readSplitRatio);
  const keepRatio = (next: number) => {
    setRatio(next);
    deviceStorage.write(ratioKey, String(next));
  };
  return { ratio, setRatio, keepRatio };
}
