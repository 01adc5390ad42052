/*
 * Shows three texts, a row of friends and the logo, and answers the entries that end the
 * introduction with a mask that is shown and hidden again. The texts come first, as both pictures
 * are sized by the height they leave.
 */
import type { Entry } from '../player.ts';
import type { Stage } from '../stage.ts';
import { drawFriends } from './friends.ts';
import { nameLogo } from './greeting.ts';

/** The friends dance, Tom waves, and it gets dark around him. */
export function initStep5(stage: Stage): Entry[] {
  stage.fillAnimContainer(
    { cls: 'p0 infoText titleSize fixedHeight', text: 'app.intro.welcome.text1' },
    { cls: 'p1 anim infoText textSize fixedHeight', text: 'app.intro.welcome.text2' },
    { cls: 'p2 anim infoText textSize fixedHeight', text: 'app.intro.welcome.text3' },
  );
  // The first word is the class that the entries use as id; the second adds the movement.
  const names = { she: 'she dance', him: 'him dance', he: 'he dance' };
  // Shares of 0.7 here and 0.25 for the logo stay below the whole: 280 and 100 of a free height of
  // 400.
  const { pieces } = drawFriends(stage, names, { maxHeight: 300, share: 0.7 });
  stage.insertAfter({ cls: 'row', items: pieces }, 'p0');
  stage.insertAfter(nameLogo(stage, 'korValtaLogo', 100, 0.25));
  return [
    { id: 'she', delay: 1 },
    { id: 'him', delay: 1 },
    { id: 'he', delay: 1 },
    { id: 'p1', delay: 1200, style: { translate: '-30px 0' }, styleOut: true },
    { id: 'p2', delay: 1200, style: { translate: '30px 0' } },
    { parentId: 'korValtaLogo', delay: 1 },
    { parentId: 'p0', delay: 1000 },
    { endMask: { state: 'show', duration: 3000 }, delay: 3000 },
    { id: 'handMiddle', delay: 1000, style: { transition: 'none' }, sound: 'intro_bye.mp3' },
    { endMask: { state: 'hide', duration: 1000 }, delay: 1400 },
  ];
}
