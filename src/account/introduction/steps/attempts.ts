/*
 * Builds the texts, the three question pictures and the grid of trials, then answers the timeline
 * entries that address them by class name. The table `trials` feeds both halves: it makes the
 * cells of the grid and, through `tryIt`, the entries that move them, so a name has to lead to the
 * same class in both. The texts of fixed height must stand on the stage before anything is
 * measured, because the pictures share what those texts leave. The step also runs on a stage
 * outside the page while pictures are preloaded, and there just the picture addresses count.
 */
import type { Entry } from '../player.ts';
import type { Piece, Stage } from '../stage.ts';

const page = 'app.intro.story.page2';
/**
 * One width of the container to the left of the layout position. The first picture starts at
 * -200cqw and so comes from the left, while the others start without a shift and come from the
 * right.
 */
const ARRIVED = { translate: '-100cqw 0', transition: 'translate 500ms ease-in' };

/** What people try, clockwise from the corner, and its cell of the grid. */
const trials = [
  { name: 'Calc', cell: '0 0' },
  { name: 'Calendar', cell: '100% 0' },
  { name: 'Map', cell: '200% 0' },
  { name: 'Meet', cell: '200% 100%' },
  { name: 'Money', cell: '200% 200%' },
  { name: 'Email', cell: '100% 200%' },
  { name: 'Phone', cell: '0 200%' },
  { name: 'Chat', cell: '0 100%' },
];
/**
 * Percentages of `translate` count from the element's own size: for a cell of 100 px this is 100
 * px right and 100 px down, the middle of three by three.
 */
const CENTRE = '100% 100%';

/** Three questions, eight attempts to answer them, and what answers them all. */
export function initStep3(stage: Stage): Entry[] {
  // `fixedHeight` makes `getMaxFreeHeight` subtract the piece, margins included.
  const block = (cls: string, text: string): Piece => ({
    cls: `${cls} anim infoText fixedHeight`,
    text: `${page}.${text}`,
  });
  // The text sits in a child of its own, as entries with this id can bring another text later.
  const changing = (cls: string, text: string): Piece => ({
    cls: `${cls} anim infoText textSize fixedHeight`,
    items: [{ cls: 'textTarget', text: `${page}.${text}` }],
  });
  // No `fixedHeight` here: the stage counts its direct children alone, and the surrounding
  // `faceText` already has that class.
  const inline = (cls: string, text: string): Piece => ({ cls: `${cls} anim inline`, text: `${page}.${text}` });
  stage.fillAnimContainer(
    block('textTop titleSize', 'text1'),
    block('textTopSub textSize', 'text2'),
    {
      cls: 'faceText infoText textSize fixedHeight',
      items: [
        inline('problems', 'text3'),
        inline('expensesText', 'text4'),
        inline('calendarText', 'text5'),
        inline('positionText', 'text6'),
      ],
    },
    block('titleTrials titleSize', 'text7'),
    changing('titleTrialsDetails', 'text2'),
    changing('titleTrialsEnd', 'text10'),
  );
  // The divisor is the sum of the parts below, 440 for the questions and 3 * 500 for the grid. A
  // free height of 194 gives 0.1, so 44 px for a question and 50 px for a cell, and 44 + 3 * 50 is
  // 194 again.
  const free = stage.getMaxFreeHeight() / 1940;
  // Three stand side by side, hence the third of the width; 130 px is the upper limit on large
  // screens.
  const problem = Math.min(440 * free, 130, stage.getFreeWidth() / 3);
  const trial = Math.min(500 * free, 100);
  const problemSize = { width: problem, height: problem };
  stage.insertAfter(
    {
      cls: 'row beyond',
      items: [
        {
          cls: 'expenses anim problem',
          picture: 'intro_expenses.png',
          size: problemSize,
          style: { translate: '-200cqw 0' },
        },
        { cls: 'calendar anim problem', picture: 'intro_calendar.png', size: problemSize },
        { cls: 'position anim problem', picture: 'intro_position.png', size: problemSize },
      ],
    },
    'faceText',
  );
  // All cells start in the middle and move out to their places. The grid's own entry comes after
  // those of its cells, so it has its opacity from the start.
  stage.insertAfter(
    {
      cls: 'trials anim',
      size: { width: 3 * trial, height: 3 * trial },
      style: { opacity: '1' },
      items: [
        ...trials.map(({ name }) => ({
          cls: `trial${name} anim cell`,
          picture: `intro_trial_${name.toLowerCase()}.png`,
          size: { width: trial, height: trial },
          style: { translate: CENTRE },
        })),
        { cls: 'trialKorvalta anim', picture: 'iconApp.png', style: { scale: '0' } },
        { cls: 'trialDescription anim titleSize', items: [{ cls: 'textTarget' }] },
      ],
    },
    'titleTrialsEnd',
  );

  // Exchanging a text takes two entries with the same id: `hide` takes `show` away, then this one
  // brings the new text.
  const change = (text: string, delay: number): Entry => ({ id: 'titleTrialsDetails', text: `${page}.${text}`, delay });
  const hide = (delay: number): Entry => ({ id: 'titleTrialsDetails', removeCls: 'show', delay });
  return [
    { id: 'textTop', delay: 2400, styleOut: true },
    { id: 'textTopSub', delay: 2400, styleOut: true },
    { id: 'problems', delay: 3500, styleOut: true },
    { id: 'expenses', delay: 100, style: ARRIVED, styleOut: true },
    { id: 'expensesText', delay: 1100, styleOut: true },
    { id: 'calendar', delay: 100, style: ARRIVED, styleOut: true },
    { id: 'calendarText', delay: 1300, styleOut: true },
    { id: 'position', delay: 100, style: ARRIVED, styleOut: true },
    { id: 'positionText', delay: 2400, styleOut: true },
    { id: 'titleTrials', delay: 2400, styleOut: true },
    ...trials.flatMap(tryIt),
    hide(1200),
    change('text8', 1),
    ...trials.map(({ name }) => ({
      id: `trial${name}`,
      delay: 1,
      addCls: 'rotate',
      style: {
        translate: CENTRE,
        opacity: '0',
        transition: 'opacity 6000ms ease-out, translate 6000ms ease-in',
      },
    })),
    { id: 'trials', delay: 1800, addCls: 'rotate', styleOut: true },
    hide(1),
    change('text8.1', 1200),
    {
      id: 'trialKorvalta',
      delay: 1,
      style: { scale: '1', transition: 'opacity 1000ms ease-out, scale 1000ms ease-in' },
    },
    hide(400),
    change('text9', 100),
    { id: 'titleTrialsEnd', text: `${page}.text10`, delay: 3000, sound: 'tuuttuut.mp3', styleOut: true },
  ];
}

/** Its name flies at the viewer while the picture jumps to its place. */
function tryIt({ name, cell }: (typeof trials)[number], index: number): Entry[] {
  // One element, `trialDescription`, serves all eight names. The 2000 ms of its flight equal the
  // delay of the picture's entry.
  const cycle: Entry[] = [
    {
      id: 'trialDescription',
      text: `${page}.text${name}`,
      delay: 1,
      style: { translate: '0 0 1000px', transition: 'all 2000ms ease-in' },
      styleOut: true,
    },
    {
      id: `trial${name}`,
      delay: 2000,
      style: { translate: cell, transition: 'opacity 500ms ease-in, translate 500ms ease-in-out' },
      sound: 'blub.mp3',
    },
  ];
  // Puts the shared element back to its starting point within 1 ms. Without this the next name
  // would begin at 1000px, where the last one ended. After the eighth (index 7, not below 7) no
  // name follows, so there is nothing to reset.
  if (index < trials.length - 1) {
    cycle.push({
      id: 'trialDescription',
      removeCls: 'show',
      delay: 400,
      style: { translate: 'none', transition: 'all 1ms linear' },
    });
  }
  return cycle;
}
