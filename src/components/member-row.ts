import { type Code, sameCode } from '../base/code.ts';
import { type Markup, type MarkupValue, markup } from '../base/markup.ts';
import { lookup } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { getFirstLetter } from '../core/helpers.ts';
import { prepareTextForPrinting, text, writeLabel } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';

interface RowParts {
  cls?: string;
  /** The address of somebody's picture. */
  picture?: string;
  title: MarkupValue;
  /** At the end of the first line. */
  value: MarkupValue;
  /** Below the first line. Empty ones are left out. */
  lines: MarkupValue[];
}

/** The row of a member, or of something that he did, in a list of an item's records. */
export function drawMemberRow({ cls, picture, title, value, lines }: RowParts): Markup {
  return markup`<div class="ux-standard-list-item-wrapper ${cls}">
    ${picture && drawPersonPicture(picture)}
    <div class="ux-standard-list-content">
      <div class="ux-standard-list-line"><div class="ux-standard-list-title">${title}</div>
        <div class="ux-standard-list-value">${value}</div></div>
      ${lines.filter(Boolean).map((line) => markup`<div class="ux-standard-list-line"><div class="ux-standard-list-text">${line}</div></div>`)}
    </div><div class="option_narrow"></div></div>`;
}

/** Somebody's picture in a row. */
export function drawPersonPicture(picture: string): Markup {
  return markup`<div class="ux-standard-list-picture user"><img src="${picture}" alt="" loading="lazy"></div>`;
}

/** The address of a member's picture, or of the one for nobody. */
export function getMemberPicture(userCode: Code | undefined): string {
  return lookup('TreeStore').getUser(userCode)?.getPicture() ?? getImageUrl('individual.png');
}

export function getMemberName(userCode: Code | undefined): string {
  if (sameCode(userCode, App.config.myUserCode)) return text('you');
  return lookup('TreeStore').getUser(userCode)?.name ?? '';
}

/** What a member has noted, behind his name when the row stands among those of another. */
export function drawNote({ userCode, info }: { userCode: Code; info?: string }, listedUser?: Code): MarkupValue {
  const written = info && prepareTextForPrinting(info);
  const name = sameCode(userCode, listedUser) ? '' : lookup('TreeStore').getUser(userCode)?.name;
  return name ? markup`<b>${name}</b>${written && markup`${writeLabel('', '')}${written}`}` : written;
}

/** The picture of the item that a row belongs to, where rows are of several items; `sign` lies over it. */
export function drawItemPicture(picture: string | undefined, name: string | undefined, sign?: MarkupValue): Markup {
  if (picture) {
    return markup`<div class="ux-standard-list-picture"><img src="${picture}" alt="" loading="lazy">${sign}</div>`;
  }
  return markup`<div class="ux-standard-list-picture noPicture"><span class="itemLetter">${getFirstLetter(name)}</span>${sign}</div>`;
}
