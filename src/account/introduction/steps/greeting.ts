/*
 * Sizes the logo by the free room and uses it in the welcome, whose entries show the two texts
 * before the picture between them. `nameLogo` measures the stage, so the stage must be filled
 * first.
 */
import type { Entry } from '../player.ts';
import type { Piece, Stage } from '../stage.ts';

/** The name of the service as large as there is room. */
export function nameLogo(stage: Stage, cls: string, maxHeight: number, share = 1): Piece {
  // With 150 as the tightest limit the scale is 150 / 500 = 0.3, which gives 533.7 by 150.
  const size = stage.getHeightRatio({ width: 1779, height: 500, share, maxHeight });
  return { cls: `${cls} anim`, picture: 'web_korvalta_name_big.png', size };
}

/** Welcome. */
export function initStep1(stage: Stage): Entry[] {
  stage.fillAnimContainer(
    {
      cls: 'p1 anim infoText titleSize',
      items: [{ cls: 'text korvaltaService', text: 'app.web.welcome.welcome' }],
    },
    { cls: 'p3 anim infoText textSize', text: 'app.intro.welcome.text' },
  );
  stage.insertAfter(nameLogo(stage, 'p2', 150), 'p1');
  return [
    { id: 'p1', delay: 1000, styleOut: true },
    { id: 'p3', delay: 2000, styleOut: true },
    { id: 'p2', delay: 3000, style: { translate: '0 0 100px' }, styleOut: true },
  ];
}
