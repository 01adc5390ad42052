import type { Code } from '../base/code.ts';
import { type Markup, markup } from '../base/markup.ts';
import { lookup } from '../base/registry.ts';
import { getImageUrl, getUrl } from '../core/urls.ts';

/** A person that the client knows. */
export class User {
  name: string;
  /** The account is gone. */
  deleted = false;

  constructor(
    /** 0: anonymous. */
    public userCode?: Code,
    name?: string | null,
    /** File name. */
    public picture?: string | null,
    public online?: boolean,
    /** Changed by the last synchronisation, and nobody has heard of it yet. */
    public objectDirty?: boolean,
  ) {
    this.name = name ?? '';
  }

  isAvailable(): boolean | undefined {
    return this.online;
  }

  setDeleted(deleted: boolean): void {
    this.deleted = deleted;
  }

  /** The address of the user's picture, of one with the first letter of the name, or of the one for nobody. */
  getPicture(large = false): string {
    if (this.picture) return getUrl(`kvi/user/${large ? 'large' : 'small'}/${encodeURIComponent(this.picture)}`);
    const [letter] = this.name;
    if (letter) return getUrl(`app/getAvatar?alpha=${btoa(encodeURIComponent(letter))}`);
    return getImageUrl('individual.png');
  }

  /** The items of the user of the client that this user shares, or only those that this user owns. */
  getSharedItems(ownedOnly = false) {
    return [...lookup('TreeStore').itemList].filter(
      (item) => item.getUser(this.userCode) && (!ownedOnly || String(item.userCode) === String(this.userCode)),
    );
  }

  /** Tells whose entry a form shows. */
  getHeaderElement(preTitle = '', info = ''): Markup {
    return markup`<div class="ux-headerelement"><img src="${this.getPicture()}" alt=""><div><div class="preTitle">${preTitle}</div><div class="title">${this.name}</div><div class="headerElementInfo">${info}</div></div></div>`;
  }
}
