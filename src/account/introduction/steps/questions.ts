/*
 * Lays eight ideas on a ring around the app's icon and answers entries that ask a question, show
 * its idea and go on to the next. The order of `ideas` sets both the place on the ring and the
 * order of the questions. The two texts are placed first, because the cells are sized by the
 * height that they leave.
 */
import type { Entry } from '../player.ts';
import { getCircleXY, type Piece, type Stage } from '../stage.ts';

const page = 'app.intro.story.page3';

/** What can be shared, counter-clockwise from the top of the ring. */
const ideas = [
  { cell: 'trialCalendar', picture: 'car', text: 'questionCar' },
  { cell: 'trialCalc', picture: 'holiday', text: 'questionHoliday' },
  { cell: 'trialMeet', picture: 'share', text: 'questionShare' },
  { cell: 'trialEmail', picture: 'notInUse', text: 'questionNotInUse' },
  { cell: 'trialPhone', picture: 'office', text: 'questionOffice' },
  { cell: 'trialChat', picture: 'nature', text: 'questionNature' },
  { cell: 'trialMoney', picture: 'neighbor', text: 'questionNeighbor' },
  { cell: 'trialMap', picture: 'wg', text: 'questionWG' },
];

/** What the viewer himself might share, on a ring that turns. */
export function initStep4(stage: Stage): Entry[] {
  stage.fillAnimContainer(
    { cls: 'questionsTitle anim infoText textSize fixedHeight', text: `${page}.text1` },
    { cls: 'question anim infoText titleSize fixedHeight', items: [{ cls: 'textTarget', text: `${page}.text2` }] },
  );
  // Three cells have to fit in both directions: 1500 is three times the width, and a third is the
  // share of the height. A free height of 360 allows 120 px for a cell, unless the width or the
  // limit of 150 allows less.
  const { width } = stage.getHeightRatio({ width: 500, height: 500, totalWidth: 1500, share: 1 / 3, maxHeight: 150 });
  const cell = (cls: string, picture: string, style: Piece['style']): Piece => ({
    cls: `${cls} anim cell`,
    size: { width, height: width },
    style,
    items: [{ cls: 'idea', picture }],
  });
  // The radius equals the width of a cell, which fills a box of three cells. With 100 px, index 0
  // (360 degrees) gets left 100 and top 0, and index 2 (270 degrees) gets left 0 and top 100. The
  // icon at 100, 100 is in the middle.
  stage.insertAfter(
    {
      cls: 'questionCarousel anim',
      size: { width: 3 * width, height: 3 * width },
      style: { opacity: '1' },
      items: [
        ...ideas.map((idea, index) =>
          cell(idea.cell, `intro_question_${idea.picture}.png`, getCircleXY(360 - 45 * index, width)),
        ),
        cell('trialKorvalta', 'iconApp.png', { left: `${width}px`, top: `${width}px` }),
      ],
    },
    'question',
  );

  const ask = (text: string, delay: number, sound?: string): Entry => ({
    id: 'question',
    text: `${page}.${text}`,
    delay,
    sound,
  });
  const hide = (delay: number): Entry => ({ id: 'question', removeCls: 'show', delay });
  return [
    { id: 'questionsTitle', delay: 2200 },
    { id: 'question', delay: 2000, styleOut: true },
    { id: 'questionsTitle', removeCls: 'show', delay: 100 },
    hide(500),
    ask('questionCar', 100, 'bubble2.mp3'),
    { id: 'questionCarousel', addCls: 'carousel', delay: 100, styleOut: true },
    ...ideas.flatMap((idea, index) => {
      // The first question is asked before this loop, so a round shows the idea for the current
      // question and then asks the next one. The last round has no next, and the entries after the
      // loop replace its text.
      const next = ideas[index + 1];
      return [{ id: idea.cell, delay: 3300 }, ...(next ? [hide(400), ask(next.text, 1, 'bubble2.mp3')] : [])];
    }),
    hide(400),
    ask('text3', 2000),
    hide(400),
    ask('text4', 1),
    { id: 'trialKorvalta', delay: 1000, sound: 'bubble2.mp3' },
    { id: 'trialKorvalta', delay: 2000 },
  ];
}
