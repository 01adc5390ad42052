/*
 * Turns one row of the home list into markup, whatever kind of row it is. The kind is told by the
 * fields that a row has: isTitleEl means the buttons, userCode a person. All other rows share one
 * layout, in which the group decides on the picture, the select box and the arrow.
 */
import { type Markup, markup } from '../base/markup.ts';
import { drawItemPicture, drawPersonPicture } from '../components/member-row.ts';
import { drawNewsCount } from '../components/news-count.ts';
import { getSimpleTime } from '../core/dates.ts';
import { text } from '../core/texts.ts';
import type { ItemRow, TitleRow } from './home-rows.ts';
import type { PersonRow } from './home-search.ts';
import type { FoundRow } from './item-search.ts';
import { getMessage } from './preview-line.ts';

export type HomeRow = ItemRow | TitleRow | FoundRow | PersonRow;

/** Items show what they look like; of a record, its item's name says enough. */
const WITH_PICTURE = [undefined, 'item', 'available', 'notAvailable'];

/** A row of the home list, whatever the list shows. */
export function drawHomeRow(row: HomeRow): Markup {
  if ('isTitleEl' in row) return drawTitle(row);
  if ('userCode' in row) return drawPerson(row);
  const { name, createTime, group } = row;
  // A row without badges falls back to no count, no marks and no swipe buttons.
  const { badges = 0, isTracking = false, isUnavailable = false, swipeConfig = [] } = 'badges' in row ? row : {};
  const { swipeButtonsRight = swipeConfig } = 'key' in row ? row : {};
  // A tap on a free item only chooses it and opens nothing, so it has a select box instead of the
  // arrow.
  const isFree = group?.id === 'available';
  // The undefined in WITH_PICTURE stands for rows without a group, the ordinary items. A note or a
  // cost has a group id that isn't in the list, and so gets no picture.
  return markup`<div class="ux-standard-list-item-wrapper ${badges > 0 && 'hasBadges'}">${isFree && markup`<span class="selectBox"></span>`}${
    WITH_PICTURE.includes(group?.id) &&
    drawItemPicture(
      row.picture,
      name,
      isUnavailable &&
        markup`<div class="statusIndicator" role="img" aria-label="${text('item.statistics.itemTotalUseage.gauge')}"></div>`,
    )
  }<div class="ux-standard-list-content">
      <div class="ux-standard-list-line">${isTracking && markup`<span class="trackingMark"></span>`}
        <div class="ux-standard-list-title ${isUnavailable && 'unavailable'}">${name}</div>
        <div class="ux-standard-list-time">${createTime && getSimpleTime(createTime)}</div>
      </div>
      <div class="ux-standard-list-line"><div class="ux-standard-list-text">${getMessage(row)}</div>${drawNewsCount(badges)}</div>
    </div>${
      swipeButtonsRight.length > 0 && markup`<div class="ux-list-button ux-list-button-swipeIndicator"></div>`
    }${!isFree && markup`<div class="option_narrow"></div>`}</div>`;
}

/**
 * The panel's handleSwipeButton compares these names, so 'newItem' and 'filterBooking' must be the
 * same there and in createTitleRow.
 */
function drawTitle({ itemButtons }: TitleRow): Markup {
  return markup`<div class="ux-standard-list-buttons">${itemButtons.map(
    ({ name, label }) =>
      markup`<button type="button" class="ux-list-button kv-button" name="${name}">${label}</button>`,
  )}</div>`;
}

function drawPerson({ name, picture }: PersonRow): Markup {
  return markup`<div class="ux-standard-list-small"><div class="ux-standard-list-item-wrapper">
    ${picture && drawPersonPicture(picture)}
    <div class="ux-standard-list-content"><div class="ux-standard-list-line"><div class="ux-standard-list-title">${name}</div></div></div><div class="option_narrow"></div></div></div>`;
}
