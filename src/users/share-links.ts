import './share-links.css';
import { Component } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { markup } from '../base/markup.ts';
import type { PanelLifecycle } from '../base/panel-lifecycle.ts';
import { dispatch, register } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { buildSettings } from '../core/build-settings.ts';
import { device } from '../core/device/device.ts';
import { text, textMarkup } from '../core/texts.ts';
import { getImageUrl, URLHelper } from '../core/urls.ts';
import type { Item } from '../model/item.ts';
import { type LinkKeys, requestLinkKeys } from '../net/link-keys.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';
import { TextField } from '../toolkit/text-field.ts';

declare module '../base/registry.ts' {
  interface Controllers {
    FormSharing: typeof FormSharing;
  }
}

/** Where something can be shared, and the address that does it: with the link and a title. */
const MEDIA = {
  Facebook: (link: string) => `https://www.facebook.com/sharer.php?u=${link}`,
  Twitter: (link: string, title: string) => `https://twitter.com/share?url=${link}&text=${title}`,
  WhatsApp: (link: string) =>
    App.config.appOS === 'Android' ? `whatsapp://send?text=${link}` : `https://api.whatsapp.com/send?text=${link}`,
  /** The link is shown and copied. */
  Link: undefined,
} satisfies Record<string, ((link: string, title: string) => string) | undefined>;
type Medium = keyof typeof MEDIA;

interface SharingConfig {
  /** Without it, the service itself is shared. */
  itemObject?: Item;
  /** An address, or a page of the service, that the link leads to: without it, the page that shows what is shared. */
  targetURL?: string;
  hasPreview?: boolean;
  /** Only these, and what their rows say. */
  filterMedia?: Partial<Record<Medium, { label?: string }>>;
  /** What is said above a link that is shown, by its key. */
  linkText?: string;
  /** Every link from here has the same key. */
  once?: boolean;
}

/** A page of the service, as others find it. Other addresses stay as they are. */
function getPublicPage(page: string): string {
  return new URL(page, buildSettings.publicWebAddress || location.origin).href;
}

/** Rows that share a link. Each link has a key of its own, by which the service knows what it has brought. */
export class FormSharing extends Container {
  override id = 'uxFormSharing';
  viewConfig: SharingConfig = {};
  private uniqueKey?: LinkKeys;

  /** The rows under a title, for a screen that tells of an item or of the service. */
  static getSharingFieldSet(
    { viewConfig }: PanelLifecycle,
    { title = text('social.sharing'), targetURL }: { title?: string; targetURL?: string } = {},
  ): FieldSet {
    const sharing = FormSharing.create({ viewConfig: { itemObject: viewConfig.itemObject, targetURL } });
    return FieldSet.create({ cls: 'fieldsetWish', title, items: [sharing] });
  }

  protected override initComponent(): void {
    super.initComponent();
    const { hasPreview, filterMedia } = this.viewConfig;
    if (hasPreview !== false) this.add(createRow(text('preview'), () => this.onPreview()));
    for (const medium of Object.keys(MEDIA) as Medium[]) {
      if (filterMedia && !filterMedia[medium]) continue;
      const row = createRow(
        filterMedia?.[medium]?.label ?? (medium === 'Link' ? text('social.link') : medium),
        () => this.sharingClick(medium, row),
        medium,
      );
      this.add(row);
    }
  }

  private sharingClick(medium: Medium, row: TextFieldOption): void {
    const getAddress = MEDIA[medium];
    if (!getAddress) {
      // Whoever has left by now copies something else.
      this.getLink(row).then((link) => link && !this.isDestroyed && this.sharingLink(link));
      return;
    }
    const { name = '' } = this.viewConfig.itemObject ?? {};
    const fill = (link?: string): string | undefined =>
      link && getAddress(encodeURIComponent(link), encodeURIComponent(name));
    device.openAddress(this.getLink(row).then(fill));
  }

  /** Nothing when the service gives no key. */
  private async getLink(row: TextFieldOption): Promise<string | undefined> {
    const { targetURL = 'preview', once } = this.viewConfig;
    const keys = this.uniqueKey ?? (await this.requestKey(row));
    if (!keys) return undefined;
    this.uniqueKey = once ? keys : undefined;
    const page = getPublicPage(targetURL);
    const link = keys.itemCode ? URLHelper.add(page, `i=${encodeURIComponent(keys.itemCode)}`) : page;
    return URLHelper.add(link, `tid=${encodeURIComponent(keys.key)}`);
  }

  private async requestKey(row: TextFieldOption): Promise<LinkKeys | undefined> {
    row.setLoading(true);
    const keys = await requestLinkKeys(this.viewConfig.itemObject?.itemCode);
    if (!row.isDestroyed) row.setLoading(false);
    return keys;
  }

  private sharingLink(link: string): void {
    const field = TextField.create({
      id: 'sharingFormLinkInput',
      cls: 'sharedLink',
      value: link,
      readOnly: true,
      useClearIcon: false,
      placeHolder: text('invite.link'),
    });
    const note = Component.create({ cls: 'linkCopied' });
    note.el.setAttribute('role', 'status');
    const copy = async (): Promise<void> => {
      field.input.select();
      // Where the browser wants another tap, the link is marked, and a tap on it copies it.
      await device.copyText(link).then(
        () => note.setHTML(text('invite.link.copied')),
        () => {},
      );
    };
    field.listen(field.el, 'click', copy);
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'box', ui: 'confirm', ignoreDisabled: true },
      messages: {
        title: { text: text('invite.link') },
        text: textMarkup(this.viewConfig.linkText ?? 'invite.link.input', [link]),
        hideOnMaskTap: false,
        items: [field, note],
        onCreateCallback: () => void copy(),
      },
    });
  }

  /** How others see what is shared. */
  private onPreview(): void {
    const { itemObject } = this.viewConfig;
    const picture = itemObject ? itemObject.getPicture() : getImageUrl('korvalta_promo.png');
    const title = itemObject?.name ?? 'Korvalta';
    const info = itemObject?.info ?? text('app.demo.viewItems1001.title');
    const post = Component.create({ cls: 'postPreview' });
    post.setHTML(
      markup`<img src="${getImageUrl('korvalta_post_preview_top.jpg')}" alt="">
        <div class="post">${picture && markup`<img src="${picture}" alt="">`}<div><b>${title}</b><p>${info}</p></div></div>
        <img src="${getImageUrl('korvalta_post_preview_bottom.jpg')}" alt="">`,
    );
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      messages: { items: [post], hideOnMaskTap: false, buttonConfig: [{ text: text('back') }] },
    });
  }
}

function createRow(label: string, handler: () => void, medium?: Medium): TextFieldOption {
  return TextFieldOption.create({
    name: medium,
    label,
    cls: medium ? `icon${medium}` : '',
    image: medium && { img: getImageUrl(`Button_${medium.toLowerCase()}.png`), mask: true },
    hasNarrow: true,
    autoRemoveClick: true,
    handler,
  });
}

register('FormSharing', FormSharing);
