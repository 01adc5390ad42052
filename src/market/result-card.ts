/*
 * Turns one search row into the markup of a card. A row with NEW_ENTRY set becomes an invitation,
 * with no distance or head count and with its picture taken from another field. An item without a
 * usable picture falls back to a letter. No state is kept between calls.
 */
import './result-card.css';
import { type Markup, markup } from '../base/markup.ts';
import { getFirstLetter } from '../core/helpers.ts';
import { getNiceDistance } from '../core/numbers.ts';
import { getImageUrl } from '../core/urls.ts';
import { ImageClass } from '../model/image.ts';
import type { ModelSearchedItems } from '../model/searched-items.ts';

type Row = ModelSearchedItems['data'];

/** Draws something that can be joined, or the invitation to add something. */
export function drawCard(row: Row): Markup {
  // A distance of 0 counts as none and leaves a non-breaking space. An empty priceInfo still gets
  // its fact, since only undefined is left out, while an empty info gets no block.
  const { NEW_ENTRY, name, info, distanceToObject, priceInfo } = row;
  return markup`<div class="resultCard">
    <div class="resultCardHead"><div class="resultCardTitle">${name}</div>${
      !NEW_ENTRY &&
      markup`<div class="resultCardDistance">${distanceToObject ? getNiceDistance(distanceToObject, false) : '\u00a0'}</div>`
    }</div>
    <div class="resultCardPicture">${drawPicture(row)}<div class="resultCardFacts">${
      priceInfo !== undefined && drawFact('money', 'Button_money.png', priceInfo)
    }${!NEW_ENTRY && drawFact('people', 'Button_users_empty.png', countPeople(row))}</div></div>${
      info && markup`<div class="resultCardInfo">${info}</div>`
    }</div>`;
}

function drawPicture({ NEW_ENTRY, image, picture, name }: Row): Markup {
  const source = NEW_ENTRY ? image : getPicture(picture);
  if (source) return markup`<img class="${NEW_ENTRY && 'invitation'}" src="${source}" alt="" loading="lazy">`;
  return markup`<span class="itemLetter">${getFirstLetter(name)}</span>`;
}

/** The picture that stands for the item. */
export function getPicture(picture: Row['picture'], size: 'small' | 'large' = 'large'): string | undefined {
  // Number() lets 1 and '1' count alike. The first match wins, and without one drawPicture gets
  // undefined and draws the letter.
  const shown = picture?.object.find(({ displayPic }) => Number(displayPic) === 1);
  if (!shown) return undefined;
  const image = ImageClass.from(shown.reference);
  image.setPath('kvi/item/');
  return image.getSource(size);
}

function countPeople({ users = [], isWish, wishPersons }: Row): string {
  // Both flags are needed to be counted. With 2 such users a wish for 5 people gives '2 / 5', a
  // wish without wishPersons '2 / 0', and anything else '2'.
  const count = users.filter((user) => user.invitation_accepted && user.request_accepted).length;
  return isWish ? `${count} / ${wishPersons ?? 0}` : String(count);
}

function drawFact(name: string, icon: string, value: string): Markup {
  return markup`<div class="resultCardFact ${name}"><span class="resultCardSign" data-mask="${getImageUrl(icon)}"></span>${value}</div>`;
}
