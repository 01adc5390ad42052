/*
 * Builds the second step from three blocks of text, a row of faces with their names, and a row
 * with money and a car, then answers the entries that play the story. The pieces are sized from
 * the free height, so the blocks of fixed height are placed before the measuring, and the rows are
 * inserted between them by class name. Small helpers make the styles for coming and going, which
 * the entries combine with delays and sounds.
 */
import type { Entry } from '../player.ts';
import type { Stage, Styles } from '../stage.ts';
import { drawFriends } from './friends.ts';

const page = 'app.intro.story.page1';

/** The rows of pictures stand one screen to the right of their place: from there, and from the left, they come in. */
const ARRIVED = '-100cqw 0';
/**
 * Seen from the final place at -100cqw, this is one more screen to the left.
 */
const LEFT_OF_SCREEN = '-200cqw 0';

const arrive = (duration = 500): Styles => ({ translate: ARRIVED, transition: `translate ${duration}ms ease-in` });
/**
 * For `styleOut`: the target says where a piece goes. As the place on the screen is -100cqw,
 * '-300cqw 0' takes the car two screens to the left and '-100cqw -100cqh' lifts a face one screen
 * up.
 */
const leave = (translate: string): Styles => ({
  translate,
  transition: 'translate 500ms ease-in, opacity 300ms ease-in',
});
/**
 * Spread into the entries of the hands. `winkywinky` is the class that `drawFriends` gives to a
 * hand, and it goes together with `show` at the end.
 */
const wave = { style: { transition: 'none' }, end: { removeCls: ['winkywinky', 'show'] } };
/**
 * Brings its own delay, so an entry that spreads it needs just the name of its target.
 */
const hide = { delay: 1, end: { removeCls: ['show'] } };

/** Tom wants a car that he can't pay, until he shares it with his friends. */
export function initStep2(stage: Stage): Entry[] {
  stage.fillAnimContainer(
    {
      cls: 'topEl infoText titleSize fixedHeight',
      items: [
        { cls: 'p0', text: `${page}.text1` },
        { cls: 'textLuck anim over', text: `${page}.text6` },
      ],
    },
    {
      cls: 'dreamTextBox infoText textSize fixedHeight',
      items: [
        { cls: 'dream anim', text: `${page}.text3` },
        { cls: 'dream2 anim over', text: `${page}.text10` },
      ],
    },
    {
      cls: 'dreamTextBox2 infoText textSize fixedHeight',
      items: [
        {
          cls: 'row',
          items: [
            { cls: 'moneyText anim', text: `${page}.text5`, style: { translate: LEFT_OF_SCREEN } },
            { cls: 'carText anim', text: `${page}.text4` },
          ],
        },
        { cls: 'moneyText2 anim over', text: `${page}.text11` },
      ],
    },
  );
  // The faces may take 0.5 of the free height and the wishes 0.37. Of 300 px that is 150 and 111,
  // which leaves 39 for the line of names; that line has no `fixedHeight`, so the measuring
  // doesn't know of it.
  const { pieces, wide, narrow, height } = drawFriends(
    stage,
    { she: 'p1', him: 'p2', he: 'face3' },
    { maxHeight: 200, share: 0.5 },
    { she: { translate: LEFT_OF_SCREEN } },
  );
  // Money and car stand side by side, hence a total width of 2 * 540. At the limit of 150 the
  // scale is 0.375 and a picture is 202.5 px wide.
  const wish = stage.getHeightRatio({ width: 540, height: 400, totalWidth: 1080, share: 0.37, maxHeight: 150 });
  // A name gets the width of its face, so that it stands below it; the height is left to the text.
  const name = (cls: string, text: string, width: number, style?: Styles) => ({
    cls: `${cls} anim`,
    text: `${page}.${text}`,
    size: { width },
    style,
  });
  stage.insertAfter({ cls: 'row beyond', size: { width: 2 * wide + narrow, height }, items: pieces }, 'topEl');
  // The first direct child with the class `row` is the row of faces inserted just before. The
  // `row` inside `dreamTextBox2` isn't found, because the stage looks at its direct children
  // alone.
  stage.insertAfter(
    {
      cls: 'faceText beyond infoText titleSize',
      items: [
        { cls: 'faceTextHim anim', text: `${page}.text2` },
        {
          cls: 'row over',
          items: [
            name('faceTextHer', 'text7', wide, { translate: LEFT_OF_SCREEN }),
            name('faceTextAnd', 'text8', narrow),
            name('faceTextHe', 'text9', wide),
          ],
        },
      ],
    },
    'row',
  );
  // These are children of `money1`, so they travel and shrink with it. When a heap of 200 px is
  // scaled to 0.5, a shift of 100% is 200 px inside the parent and 100 px on the screen, the width
  // of the small heap.
  const heap = (cls: string) => ({
    cls: `${cls} anim over`,
    picture: 'intro_money.png',
    size: wish,
    style: { opacity: '1' },
  });
  stage.insertAfter(
    {
      cls: 'row beyond',
      items: [
        {
          cls: 'money1 anim',
          picture: 'intro_money.png',
          size: wish,
          style: { translate: '-100cqw -100cqh' },
          items: [heap('money2'), heap('money3')],
        },
        { cls: 'car anim imageCar', picture: 'intro_car.png', size: wish },
      ],
    },
    'dreamTextBox2',
  );

  // The ids must match classes of the pieces above and those from `drawFriends`, such as
  // `handLeft` and `p10`. `money1` and `p10` have two entries, and `styleOut` stands with the
  // second, as the piece is still needed in between. Half a turn around the x axis turns the mouth
  // `p10` upside down, and the last entry turns it back.
  return [
    { parentId: 'p0', delay: 1000 },
    { id: 'p2', delay: 1, style: arrive(), styleOut: leave('-100cqw -100cqh') },
    { id: 'faceTextHim', delay: 1000, style: arrive() },
    { id: 'handMiddle', delay: 800, ...wave, sound: 'intro_hello3.mp3' },
    { id: 'dream', delay: 500 },
    {
      id: 'car',
      delay: 2000,
      style: arrive(1000),
      sound: 'intro_car_in.mp3',
      transitionEnd: { sound: 'intro_carhorn.mp3' },
      styleOut: leave('-300cqw 0'),
    },
    { id: 'carText', delay: 2000 },
    {
      id: 'money1',
      delay: 1000,
      style: arrive(1000),
      sound: 'intro_bomb.mp3',
      transitionEnd: { sound: 'intro_cash.mp3' },
    },
    {
      id: 'moneyText',
      delay: 1000,
      style: { translate: '0 0', transition: 'translate 1000ms ease-in, opacity 300ms ease-in' },
    },
    { id: 'p10', delay: 2000, style: { rotate: 'x 180deg', transition: 'rotate 500ms ease-in' } },

    { parentId: 'dream', ...hide },
    { parentId: 'moneyText', ...hide },
    { parentId: 'carText', ...hide },
    { parentId: 'p0', ...hide },
    { parentId: 'faceTextHim', ...hide },
    { parentId: 'textLuck', delay: 1000, styleOut: true },
    { id: 'p1', delay: 1, style: arrive(), styleOut: leave(LEFT_OF_SCREEN) },
    { id: 'faceTextHer', delay: 600, style: arrive(), styleOut: true },
    { id: 'handLeft', delay: 500, ...wave, sound: 'intro_hello_she.mp3' },
    { id: 'faceTextAnd', delay: 100, style: arrive(300), styleOut: true },
    { id: 'face3', delay: 1, style: arrive(), styleOut: leave('100cqw 0') },
    { id: 'faceTextHe', delay: 600, style: arrive(), styleOut: true },
    { id: 'handRight', delay: 800, ...wave, sound: 'intro_hello_he.mp3' },
    { id: 'dream2', delay: 1200, styleOut: true },
    { id: 'moneyText2', delay: 1200, styleOut: true },
    // A third for each: the heap gets small, and two more of its size come out of it.
    {
      id: 'money1',
      delay: 1500,
      style: { scale: '0.5', transition: 'scale 1500ms ease-in' },
      sound: 'intro_shrink.mp3',
      styleOut: { translate: LEFT_OF_SCREEN, transition: 'translate 300ms ease-in, opacity 300ms ease-in' },
    },
    { id: 'money2', delay: 1, style: { translate: '50% 0', transition: 'translate 500ms ease-in' } },
    { id: 'money3', delay: 1, style: { translate: '100% 0', transition: 'translate 500ms ease-in' } },
    { id: 'p10', delay: 3600, style: { rotate: 'x 0deg', transition: 'rotate 500ms ease-in' }, styleOut: true },
  ];
}
