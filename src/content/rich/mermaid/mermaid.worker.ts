import { answerQueue } from '../createWorkerQueue';

// The parts that mermaid loads later import what they share from the file that holds mermaid. Were it
// this one, Safari would run it a second time, and each drawing would come twice.
import('./drawSource').then(({ drawSource }) => answerQueue(drawSource), reportError);
