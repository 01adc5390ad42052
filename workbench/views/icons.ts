/*
 * Shows item icons and what is built with them or stands beside them: rows, filters, categories,
 * the grid of an item's parts, pages of people, badges and headers. Most pieces go through one
 * helper that gives an icon its text and a tap that is logged; the results are put into a row or
 * an icon container and shown under a caption. Pictures are loaded from the server's image folder,
 * so without it the icons stay without them.
 */
import { Container } from '../../src/base/container.ts';
import { markup } from '../../src/base/markup.ts';
import { HeaderElement } from '../../src/components/header-element.ts';
import { ViewIconContainer } from '../../src/components/icon-container.ts';
import { InlineInfo, type InlineInfoOptions } from '../../src/components/inline-info.ts';
import { ItemIcon } from '../../src/components/item-icon.ts';
import type { Stage } from '../stage.ts';

const IMAGES = '/res/images';
/**
 * Long, with an umlaut and with a tag inside, to show how names are cut and whether the tag
 * appears as text.
 */
const LONG = 'Johann-Wolfgang von der Schönen <b>Aussicht</b>';

export default ({ show, log }: Stage): void => {
  // The type of `config` is taken from `ItemIcon.create` itself and so follows it when options
  // change. What the caller passes wins over the text and the tap given here.
  const icon = (text: string, config: Parameters<typeof ItemIcon.create<ItemIcon>>[0] = {}): ItemIcon =>
    ItemIcon.create({ text, clickFunction: () => log('tapped', text), ...config });
  // Wrapping and gap are set on the element, so that icons which don't fit go to the next line.
  const row = (...items: ItemIcon[]): Container => {
    const container = Container.create({ items, layout: { type: 'horizontal' } });
    Object.assign(container.el.style, { flexWrap: 'wrap', gap: '16px' });
    return container;
  };

  show(
    'Pictures, none, editable, with labels',
    row(
      icon('Van', { image: `${IMAGES}/korvalta_bg_001_s.jpg`, badgeText: 3 }),
      icon(LONG, { image: `${IMAGES}/individual.png`, infoText: 'Admin' }),
      icon(''),
      icon('', { isEdit: true, size: 96 }),
      icon('', { isEdit: true, size: 96, image: `${IMAGES}/korvalta_bg_004_s.jpg` }),
      icon('Boat', { image: `${IMAGES}/korvalta_bg_009.jpg`, badgePublic: true, statusValue: false }),
    ),
  );
  // Kept in a variable because it is set to loading only after it has been shown.
  const busy = icon('Busy', { image: `${IMAGES}/korvalta_bg_001_s.jpg` });
  // Only logs: the icon stays where it is. It serves both the held icon and the one with a cross.
  const remove = (target: ItemIcon): void => log('deleted', target.text);
  show(
    'Busy, disabled, held, with a cross',
    row(
      busy,
      icon('Off', { image: `${IMAGES}/korvalta_bg_001_s.jpg`, disabled: true }),
      icon('Hold me', { image: `${IMAGES}/korvalta_bg_006_s.jpg`, deleteFunction: remove }),
      icon('Chosen', { image: `${IMAGES}/korvalta_bg_007_s.jpg`, hasDeleteBadge: remove, borderRadius: 32 }),
    ),
  );
  busy.setLoading(true);
  // Only the second picture is a JPEG, hence the choice of ending by index. The same index marks
  // "Me" as the selected filter.
  const filters = ['Anna', 'Me', 'All'].map((text, index) =>
    icon(text, {
      titleOver: true,
      image: `${IMAGES}/${['individual', 'korvalta_bg_006_s', 'button_all'][index]}.${index === 1 ? 'jpg' : 'png'}`,
      cls: index === 1 ? 'selected' : '',
    }),
  );
  show('What a list shows', Container.create({ cls: 'filterButtons', items: filters }));
  // The name is label and file name in one: "boat" loads `cat_boat.png`. With index 1 it is also
  // the active one.
  const categories = ['car', 'boat', 'plane', 'flat'].map((name, index) =>
    icon(name, {
      image: `${IMAGES}/cat_${name}.png`,
      cls: 'categoryIcon clickAnim',
      borderRadius: 0,
      clickAnim: { active: index === 1 },
      size: 88,
    }),
  );
  show('Categories', row(...categories));
  show('The parts of an item', createModules(icon));
  // The third person has the long name, and every third from the first on is invited: indexes 0,
  // 3, 6 and so on up to 18.
  const people = Array.from({ length: 21 }, (_, index) =>
    icon(index === 2 ? LONG : `Person ${index + 1}`, {
      titleOver: true,
      image: `${IMAGES}/individual.png`,
      itemData: index,
      infoText: index % 3 === 0 ? 'Invited' : '',
    }),
  );
  // A width of 358 has room for four items of 79, which take 316, but not for five, which need
  // 395.
  show(
    'Pages of people',
    ViewIconContainer.create({
      iconItems: people,
      width: 358,
      height: 400,
      itemsMinWidth: 79,
      grid: { width: 1, color: 'var(--kv-line)' },
    }),
  );
  // `badges` is declared further down. That works because this function is called only after the
  // whole module has been evaluated.
  show(
    'Badges',
    Container.create({ html: markup`${badges.map((badge) => markup`<p>${InlineInfo.getMarkup(badge)}</p>`)}` }),
  );
  show(
    'Headers',
    Container.create({
      items: [
        HeaderElement.create({
          picture: `${IMAGES}/individual.png`,
          preTitle: 'Entry of',
          title: LONG,
          info: 'Only Anna Berger can change this entry.',
        }),
        HeaderElement.create({
          picture: `${IMAGES}/korvalta_bg_001_s.jpg`,
          pictureSize: 150,
          orient: 'vertical',
          title: 'Share something big',
          info: 'A car, a boat, a holiday home',
        }),
      ],
    }),
  );
};

/**
 * Covers numbers, ready-made texts, a date, both signs of a balance and a zero that is to be
 * hidden. The date is today's, so that badge differs from day to day.
 */
const badges: InlineInfoOptions[] = [
  { type: 'money', value: 1234.5 },
  { type: 'money', value: 42.5, background: 'costs', afterText: 'Groceries' },
  { type: 'date', value: new Date(), background: 'booking' },
  { type: 'people', value: 3, background: 'gray' },
  { type: 'items', value: 12, background: 'orange' },
  { type: 'savings', value: '54 %' },
  { type: 'time', value: '52.50 h' },
  { type: 'track', value: '120 km' },
  { type: 'balance', value: -20 },
  { type: 'balance', value: 20 },
  { type: 'people', value: 0, hideValueOnNull: true },
];

function createModules(icon: (text: string, config: object) => ItemIcon): ViewIconContainer {
  // With a colour the picture becomes a mask over that background, without one it is shown as it
  // is. "Notes" with `notes` gives `mask` and `var(--kv-notes)`; "Info" gives `image` and an empty
  // background.
  const module = (text: string, name: string, color = ''): ItemIcon =>
    icon(text, {
      [color ? 'mask' : 'image']: `${IMAGES}/buttonModule${name}.png`,
      border: true,
      iconBackground: color && `var(--kv-${color})`,
      badgeText: name === 'Chat' ? 2 : '',
    });
  // Five icons in a matrix of 3 by 2 leave one of the six places free.
  return ViewIconContainer.create({
    cls: 'iconPanel itemModules',
    iconItems: [
      module('Info', 'Info'),
      module('Chat', 'Chat'),
      module('Notes', 'Notes', 'notes'),
      module('Bookings', 'Booking_mask', 'booking'),
      module('Position', 'Location_mask', 'location'),
    ],
    matrix: { x: 3, y: 2 },
    calculateItemsPerPage: false,
    height: 266,
    grid: { width: 1, color: 'var(--kv-line)' },
  });
}
