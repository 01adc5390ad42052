import type { Entry } from '../player.ts';
import type { Stage } from '../stage.ts';
import { initStep3 } from './attempts.ts';
import { initStep5 } from './goodbye.ts';
import { initStep1 } from './greeting.ts';
import { initStep4 } from './questions.ts';
import { initStep2 } from './story.ts';

/** Each puts its pieces on the stage and answers what happens to them. */
type Step = (stage: Stage) => Entry[];

export const steps: Step[] = [initStep1, initStep2, initStep3, initStep4, initStep5];
