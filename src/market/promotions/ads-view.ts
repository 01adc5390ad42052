/*
 * Shows a promotion as a full page, keeps it open for a while, counts its showing and its first
 * tap, and follows the tap to an address, a screen or an item. While the lock lasts, the close
 * button is hidden and the menu is blocked; two countdowns run, and the first to end releases
 * both. A tap may first need a follow key from the service, which is then kept for the page. In a
 * preview there is no lock and no counting, and taps offer options instead of being followed.
 */
import './ads-view.css';
import { slideRight } from '../../base/animation.ts';
import { Button } from '../../base/button.ts';
import { today } from '../../base/clock.ts';
import { Component } from '../../base/component.ts';
import { Container } from '../../base/container.ts';
import { type GestureEvent, makeTappable } from '../../base/gestures.ts';
import { markup } from '../../base/markup.ts';
import { dispatch, lookup } from '../../base/registry.ts';
import { openView, registerView } from '../../base/views.ts';
import { getMyPosition } from '../../components/map/my-position.ts';
import { App } from '../../core/app.ts';
import { formatDate, SERVER_FORMAT } from '../../core/dates.ts';
import { device } from '../../core/device/device.ts';
import { getStartOptions } from '../../core/local-config.ts';
import { logError } from '../../core/log.ts';
import type { PromotionLink } from '../../core/protocol.ts';
import { text, textMarkup } from '../../core/texts.ts';
import { sendEventTracking } from '../../core/usage.ts';
import { ImageClass } from '../../model/image.ts';
import type { Position } from '../../model/location.ts';
import { PROMOTED_ITEM, type PromotionDetailsModel, type ShownPromotion } from '../../model/promotion.ts';
import { requestLinkKeys } from '../../net/link-keys.ts';
import type { OptionSheetButton } from '../../shell/option-sheet.ts';
import { createBackButton, createBarButton } from '../../toolkit/bar-button.ts';
import { Panel } from '../../toolkit/panel.ts';
import { Toolbar } from '../../toolkit/title-toolbar.ts';
import { showItemToJoin } from '../join-item.ts';
import { AdPlugins } from './ad-plugins.ts';
import { getAddress, showOwnItem, showScreen, splitTarget, startHistory } from './tap-target.ts';

declare module '../../base/views.ts' {
  interface Views {
    panelAds: ViewAds;
  }
}

export interface AdsViewConfig {
  data: ShownPromotion;
  /** Only looked at: nothing is counted. With `edit`, the colours can be changed. */
  preview?: boolean | { edit?: boolean };
  /** Takes the changed colours. */
  formValues?: PromotionDetailsModel;
  /** What the promotion came in between. */
  onCancelAction?: () => void;
  /**
   * The value of "this" inside onCancelAction.
   */
  onCancelScope?: unknown;
}

/**
 * What was tapped in a preview. It decides which colours are offered.
 */
type Part = 'button' | 'pictureText' | 'picture';

/** Milliseconds until a promotion can be closed: from its opening, and from when its picture is there. */
const LOCK = 8000;
const LOCK_WITH_PICTURE = 5000;

/** A promotion that fills the page: a picture with a text and a button, or something that one can join. */
export class ViewAds extends Panel {
  override cls = 'promotionPage';
  override layout = 'fit' as const;
  override backgroundNoForm = true;
  /**
   * The waiting state is ended by onImageLoad, once the picture has arrived or failed.
   */
  override autoRemoveWaiting = false;
  declare viewConfig: Panel['viewConfig'] & AdsViewConfig;

  /** As reported since the promotion has opened. */
  position?: Position;
  /** The follow key: what came of the tap can be told from it. */
  uniqueKey = '';
  /**
   * Keeps a page to one counted tap, however often it is tapped.
   */
  tapEventSent = false;
  /** The lock has ended. */
  adDone = false;
  isFit = false;
  private link!: PromotionLink;
  /**
   * Whether this page is the one that blocked the menu, so that unlock releases it once at most.
   */
  private isLocked = false;
  /**
   * True while a key is on its way. Further taps on an address are ignored meanwhile, or each
   * would open a window.
   */
  private isAskingForKey = false;
  private closeButton!: Button;
  private actionButton?: Button;
  private textValue?: HTMLElement;

  private get isItem(): boolean {
    return this.viewConfig.data.typeCode === PROMOTED_ITEM;
  }

  protected override initComponent(): void {
    super.initComponent();
    const { preview } = this.viewConfig;
    // Outside a preview the button needs no check for the lock, since it stays hidden until the
    // lock has ended.
    this.closeButton = createBackButton(() => (preview ? this.onBackAction() : this.onCancelAction()));
    this.closeButton.hide();
    const infoButton = createBarButton('info.png', text('info'), () => this.onInfoAction());
    this.addDocked(
      Toolbar.create({
        left: [this.closeButton],
        right: preview ? [] : [infoButton],
        titleTop: this.isItem ? text('preview') : '',
        titleBottom: text('ad.title'),
      }),
    );
    // Runs when the page is destroyed, so the menu doesn't stay blocked if the page goes before
    // its countdown ends.
    this.own(() => this.unlock());
  }

  override initComponentContent(): void {
    const { data } = this.viewConfig;
    // The plugin has to run before anything is built, because it may return a changed link and
    // createArea reads its text, style and button from there.
    this.link = data.link.plugin ? this.handlePlugin(data.link) : data.link;
    this.isFit = this.link.reference?.fit === true;
    this.add(this.createArea());
    if (!this.viewConfig.preview) this.lock();
    this.sendAdEvent('show');
    sendEventTracking({ page: 'ads' });
    // The longer lock starts at once, so the page can be closed even if the picture neither loads
    // nor fails. onImageLoad starts the shorter one.
    this.startCountDown(App.config.superUser ? 0 : LOCK);
    super.initComponentContent();
  }

  // --------------------------------------------------------------------------------------------- what it is made of

  private createArea(): Container {
    const { link, isFit, isItem } = this;
    const area = Container.create({ cls: `korvaltaAd ${isFit ? 'fit' : ''} ${isItem ? 'promotedItem' : ''}` });
    // As a style and not as markup; the page keeps whatever it says within itself.
    if (link.style) area.el.style.cssText = link.style;
    // Has to come before the check for actionButton below, since createButton sets that field.
    const words = Container.create({ cls: 'imageOverlay', items: [...this.createText(), ...this.createButton()] });
    area.add(this.createPicture(), words);
    area.listen(area.el, 'tap', (event) => {
      // The button hears of its taps itself.
      if (!this.actionButton?.el.contains(event.target as Node)) this.onAdTap(event);
    });
    if (!this.actionButton) makeTappable(area.el);
    return area;
  }

  private createText(): Component[] {
    const written = this.link.text;
    if (!written) return [];
    const { title = '', value = '', style, color } = written;
    const block = Component.create({ cls: 'infoTextAd' });
    // The markup template escapes its values, so "<b>Sale</b>" is shown with its tags as text.
    // Without a title, its element is left out.
    block.setHTML(markup`${title && markup`<div class="adTitle">${title}</div>`}<div class="adText">${value}</div>`);
    this.textValue = block.el.querySelector<HTMLElement>('.adText') ?? undefined;
    // A style wins over a colour: if both are given, the colour is ignored. Promoted items use
    // neither.
    if (!this.isItem && style) block.el.style.cssText = style;
    else if (!this.isItem && color) block.el.style.color = color;
    return [block];
  }

  private createButton(): Component[] {
    const { button } = this.link.click ?? {};
    // A promoted item has a button even if its link names none; other promotions have one only if
    // click.button is there.
    if (!button && !this.isItem) return [];
    this.actionButton = Button.create({
      cls: 'kv-button-big buttonAd',
      ui: 'confirm',
      text: this.isItem ? text('more') : (button?.text ?? ''),
      handler: (pressed) => this.onAdTap(pressed),
    });
    const { style } = this.actionButton.el;
    if (button?.color) style.color = button.color;
    if (button?.bgColor) style.backgroundColor = button.bgColor;
    return [this.actionButton];
  }

  /**
   * Builds the holder of the picture. Having no picture, loading it and failing to load it all
   * lead to onImageLoad, which ends the waiting and starts the shorter lock.
   */
  private createPicture(): Component {
    const holder = Component.create({ cls: 'imageBackground' });
    const source = this.getPicture();
    if (!source) {
      if (this.viewConfig.preview) holder.setHTML(markup`<div class="noPicture">${text('no.photo')}</div>`);
      // Put off, because the content is still being built at this moment.
      this.later(0, () => this.onImageLoad());
      return holder;
    }
    const img = document.createElement('img');
    img.alt = '';
    holder.listen(img, 'load', () => this.onImageLoad());
    // The image is taken out so that no broken picture is displayed, and the page goes on as if
    // there were none.
    holder.listen(img, 'error', () => {
      img.remove();
      this.onImageLoad();
    });
    // Set after both listeners are in place, so that neither event can be missed.
    img.src = source;
    holder.el.append(img);
    return holder;
  }

  /**
   * Finds the address of the picture, or an empty string if there is none. Text with a slash is
   * already an address and is used as it is. An image with its own source or path is asked
   * directly. A bare file name gets a folder by type: "boat.jpg" is looked for in "kvi/item/" for
   * a promoted item and in "kvi/ad/" otherwise.
   */
  private getPicture(): string {
    const { reference } = this.viewConfig.data;
    if (!reference) return '';
    if (typeof reference === 'string' && reference.includes('/')) return reference;
    const image = ImageClass.from(reference);
    if (image.isEmpty()) return '';
    if (image.source || image.path) return image.getSource('large');
    const path = this.isItem ? 'kvi/item/' : 'kvi/ad/';
    return ImageClass.from({ fileName: image.fileName, path }).getSource('large');
  }

  /** The picture is there, or there will be none. */
  onImageLoad(): void {
    this.setWaiting(false);
    this.startCountDown(App.config.superUser ? 0 : LOCK_WITH_PICTURE);
  }

  // ------------------------------------------------------------------------------------------------------- the lock

  private lock(): void {
    this.isLocked = true;
    lookup('viewport').setMenuUsable(false);
  }

  /** However the page ends, the menu can be used again. */
  private unlock(): void {
    // Called at the end of the countdown and again when the page is destroyed. Without this check,
    // the second call would touch the menu after another page may have blocked it.
    if (!this.isLocked) return;
    this.isLocked = false;
    lookup('viewport').setMenuUsable(true);
  }

  /**
   * May be called more than once; the first countdown to end counts. A picture that arrives after
   * 2 seconds opens the lock at 2 + 5 = 7 seconds. One that arrives after 4 would do so at 9, so
   * the lock from the opening ends first, at 8.
   */
  startCountDown(delay: number): void {
    const end = (): void => {
      // The other countdown has already ended the lock.
      if (this.adDone) return;
      this.adDone = true;
      this.closeButton.show();
      this.unlock();
    };
    if (this.viewConfig.preview) end();
    else this.later(delay, end);
  }

  /** The phone's back button closes a promotion as the button does, and not before. */
  override onBackAction(...details: Parameters<Panel['onBackAction']>): void {
    if (this.viewConfig.preview) super.onBackAction(...details);
    else if (this.adDone) this.onCancelAction();
  }

  /** Goes on with what the promotion came in between. Where that shows nothing, the way leads back. */
  onCancelAction(): void {
    // After an address has been opened, this runs with a delay, and the page may be gone by then.
    if (this.isGone) return;
    const { onCancelAction, onCancelScope } = this.viewConfig;
    if (onCancelAction) {
      onCancelAction.call(onCancelScope);
      // The callback may have opened a screen that took this page's place. Only if the page is
      // still there does it have to leave by itself.
      if (!this.isGone) this.leave();
      return;
    }
    // Without a callback, the item the user is working in comes first; the history is used only if
    // there is no active item.
    const itemObject = lookup('TreeStore').getActiveItem();
    if (itemObject) openView('panelItem', { itemObject }, { anim: slideRight, history: false });
    else this.leave();
  }

  private leave(): void {
    // If the history has nowhere to go back to, the list of items is opened instead, so the user
    // never stays stuck here.
    if (lookup('StoreViewHistory').goBack(true)) return;
    openView('panelItems', {}, { anim: slideRight, history: false });
  }

  // --------------------------------------------------------------------------------------------------- what is counted

  sendAdEvent(kind: 'show' | 'tap'): void {
    // Sends one event for the showing or for the first tap. Later taps end here, before a position
    // is asked for or anything is sent.
    if (kind === 'tap') {
      if (this.tapEventSent) return;
      this.tapEventSent = true;
    }
    // Super users don't count, unless the app was started with the dev option.
    const isCounted = !App.config.superUser || getStartOptions().dev;
    if (this.viewConfig.preview || !isCounted) return;
    // The position may arrive after this event has been sent. It is kept for the next one; until
    // then the last position in the configuration is used.
    getMyPosition({
      callback: (position) => {
        if (position && !this.isDestroyed) this.position = position;
      },
    });
    const { adShowCode, adCode } = this.viewConfig.data;
    const time = formatDate(today(), SERVER_FORMAT);
    // An empty key is turned into undefined, so a tap without a key carries no tid value.
    const event = kind === 'show' ? { adShowTime: time } : { adTapTime: time, tid: this.uniqueKey || undefined };
    const place = this.position ? { lat: this.position.lat(), lng: this.position.lng() } : App.config.myPosition;
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'adData',
      params: { adShowCode, adCode, ...event, adLoc: place && JSON.stringify({ lat: place.lat, lng: place.lng }) },
      backgroundRequest: true,
    });
  }

  // ---------------------------------------------------------------------------------------------------------- taps

  onAdTap(source: Button | GestureEvent): void {
    // The preview of a promoted item ignores taps; that of any other promotion offers its options.
    if (!this.viewConfig.preview) this.doTap(false);
    else if (!this.isItem) this.handlePreviewTap(source);
  }

  doTap(isPreview: boolean): void {
    const target = this.link.click?.target ?? '';
    const { kind, name } = splitTarget(target);
    // A key is fetched only if the target contains [follow], in upper or lower case, no key is
    // there yet and it isn't a preview.
    const needsKey = !isPreview && !this.uniqueKey && /\[follow\]/i.test(target);
    // Addresses are dealt with before the wait for a key, because their window has to open within
    // the tap. Screens and items can wait.
    if (kind === 'appres' || kind === 'address') {
      this.openAddress(target, isPreview, needsKey);
      return;
    }
    if (needsKey) {
      // With the key stored, the tap starts over and gets past this check. Without one, or if the
      // page has been left meanwhile, nothing happens and no tap is counted.
      this.requestKey().then((key) => key && this.doTap(false));
      return;
    }
    if (!isPreview) this.sendAdEvent('tap');
    if (kind === 'inapp') showScreen(name);
    else this.showItem();
  }

  /** Browsers open a window only within the tap, so it opens before its address is known. */
  private openAddress(target: string, isPreview: boolean, needsKey: boolean): void {
    // Runs only when the address is certain to be used, so a tap whose key never came is not
    // counted. Closing is put off with a delay of 0, so that the address is handed over first.
    const finish = (): string => {
      if (!isPreview) {
        this.sendAdEvent('tap');
        this.later(0, () => this.onCancelAction());
      }
      return getAddress(target, this.uniqueKey);
    };
    // With the key at hand the device gets a plain address. Otherwise it gets a promise, which
    // yields undefined if no key came.
    if (!needsKey) device.openAddress(finish());
    else if (!this.isAskingForKey) device.openAddress(this.requestKey().then((key) => (key ? finish() : undefined)));
  }

  /** Answers false when there is none, or nobody to use it. */
  private async requestKey(): Promise<boolean> {
    this.isAskingForKey = true;
    const keys = await requestLinkKeys();
    this.isAskingForKey = false;
    if (keys) this.uniqueKey = keys.key;
    // A key that arrives after the page was left is of no use: the tap must not open anything any
    // more.
    return keys !== undefined && !this.isLeft;
  }

  /**
   * An item that the user already has opens directly. Any other is fetched by its code and shown
   * with a button to join. The history is set up first in both cases.
   */
  private showItem(): void {
    const { itemCode = '' } = this.viewConfig.data;
    const itemObject = lookup('TreeStore').getItem(itemCode);
    startHistory('panelItems');
    if (itemObject) {
      showOwnItem(itemObject);
      return;
    }
    this.actionButton?.setLoading(true);
    const onLoad = (): void => {
      // The user may have closed the promotion while the item was loading, and its button with it.
      if (!this.isDestroyed) this.actionButton?.setLoading(false);
    };
    showItemToJoin(itemCode, { onLoad });
  }

  // -------------------------------------------------------------------------------------------------------- preview

  private handlePreviewTap(source: Button | GestureEvent): void {
    // Offers what can be done with the tapped part. Opening the link is always there. When
    // editing, the button adds both colours, the text only its own, and the picture nothing:
    // three, two and one entries.
    const { preview } = this.viewConfig;
    const part = this.findPart(source);
    const isEdited = typeof preview === 'object' && preview.edit === true;
    const option = (name: string): string => text(`promo.preview.button.option.${name}`);
    const elements: OptionSheetButton[] = [
      { text: option('openLink'), ui: 'decline', handler: () => this.doTap(true) },
    ];
    if (isEdited && part === 'button') {
      elements.push({ text: option('colorBG'), handler: () => this.chooseColor('buttonBGColor') });
    }
    if (isEdited && part !== 'picture') {
      const field = part === 'button' ? 'buttonColor' : 'pictureTextColor';
      elements.push({ text: option('colorFont'), handler: () => this.chooseColor(field) });
    }
    const titles: Record<Part, string> = { button: 'button', pictureText: 'text', picture: 'pic' };
    // Without editing, the sheet offers only the link and has no title.
    const title = isEdited ? text(`promo.preview.${titles[part]}.option.title`) : '';
    dispatch({ controller: 'controllerViews', action: 'showOptionSheet', config: { cancel: true, title, elements } });
  }

  private findPart(source: Button | GestureEvent): Part {
    // The button's handler passes the button itself, while a tap elsewhere passes its event.
    // Whatever lies outside the text value counts as picture, the title included.
    if (source instanceof Button) return 'button';
    return this.textValue?.contains(source.target as Node) ? 'pictureText' : 'picture';
  }

  private chooseColor(field: 'buttonBGColor' | 'buttonColor' | 'pictureTextColor'): void {
    const isText = field === 'pictureTextColor';
    // The colour belongs to the block around the text, where createText sets it too, so title and
    // text change together.
    const el = isText ? this.textValue?.parentElement : this.actionButton?.el;
    // A promotion without a text or a button has nothing to colour.
    if (!el) return;
    const property = field === 'buttonBGColor' ? 'backgroundColor' : 'color';
    // Changes the page at once and also the form's record, so that the colour is part of what gets
    // saved later.
    const callback = (color: string): void => {
      el.style[property] = color;
      this.viewConfig.formValues?.set(field, color);
    };
    // The picker starts with the colour really seen, which may come from the style sheet if the
    // promotion sets none.
    openView('panelSheetColorPicker', { color: getComputedStyle(el)[property], callback });
  }

  // --------------------------------------------------------------------------------------------------------- the rest

  handlePlugin(link: PromotionLink): PromotionLink {
    const name = link.plugin ?? '';
    // Only the table's own entries count. A name such as "toString" would otherwise find a
    // function that every object inherits. The plugin gets the page as "this", so it can count a
    // tap or close the page. An unknown name is logged and the link stays as it is.
    if (Object.hasOwn(AdPlugins, name)) return AdPlugins[name]!.call(this, link);
    logError(`Could not handle promoPlugin: ${name}`);
    return link;
  }

  onInfoAction(): void {
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'mask', ui: 'confirm' },
      messages: { title: { text: textMarkup('ad.title') }, text: textMarkup('ad.info') },
    });
  }
}

// Makes the page available to openView under this name, which the preview from the list uses as
// well.
registerView('panelAds', ViewAds);
