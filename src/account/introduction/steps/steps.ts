import type { Entry } from '../player.ts';
import { Stage } from '../stage.ts';
import { initStep3 } from './attempts.ts';
import { initStep5 } from './goodbye.ts';
import { initStep1 } from './greeting.ts';
import { initStep4 } from './questions.ts';
import { initStep2 } from './story.ts';

/** Each puts its pieces on the stage and answers what happens to them. */
type Step = (stage: Stage) => Entry[];

export const steps: Step[] = [initStep1, initStep2, initStep3, initStep4, initStep5];

/** Begins to load all pictures, so that each is there at its entrance. They are kept for as long as the answer is. */
export function loadPictures(): HTMLImageElement[] {
  return steps.flatMap((step) => {
    const rehearsal = new Stage();
    step(rehearsal);
    return rehearsal.getPictures().map((address) => {
      const picture = new Image();
      picture.src = address;
      return picture;
    });
  });
}
