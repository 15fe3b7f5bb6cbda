import { answerQueue } from '../createWorkerQueue';
import { drawSource } from './drawSource';

answerQueue(drawSource);
