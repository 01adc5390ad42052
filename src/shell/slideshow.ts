import { CardPanel } from '../base/cards.ts';
import { Component } from '../base/component.ts';
import { DelayedTask } from '../base/delayed-task.ts';
import { cssUrl } from '../base/dom.ts';
import { lookup } from '../base/registry.ts';
import { App, page } from '../core/app.ts';
import { getImageUrl } from '../core/urls.ts';

const INTERVAL = 10_000;
const PICTURES = 9;

/** Pictures behind the screens of somebody who isn't logged in. */
export class Slideshow extends CardPanel {
  override cls = 'viewPortBackground';
  private isShown = false;
  /** `App` has the new one only when its listeners have been told. */
  private status = App.config.appStatus;
  private next = new DelayedTask(() => this.showNext());

  protected override initComponent(): void {
    super.initComponent();
    this.el.setAttribute('aria-hidden', 'true');
    // What the start asks for is needed sooner.
    if (App.config.firstScreenChosen) this.showFirst();
    else this.listenTo(App, 'initializeServerDone', () => this.showFirst());
    this.listen(window, 'resize', () => App.config.firstScreenChosen && this.showFirst());
    // Whoever logs in leaves the pictures behind: the one shown stays.
    this.listenTo(App, 'AppStatusChanged', (status) => {
      this.status = status;
      if (status > 0) this.next.cancel();
      else if (this.isShown) this.next.delay(INTERVAL);
      else if (App.config.firstScreenChosen) this.showFirst();
    });
  }

  /** The screens of somebody who is logged in cover the page, unless it is a wide one. */
  private showFirst(): void {
    const isCovered = this.status >= 2 && lookup('viewport').el.offsetWidth >= innerWidth;
    if (this.isShown || isCovered) return;
    this.isShown = true;
    this.showNext();
  }

  private async showNext(): Promise<void> {
    if (this.status === 0) this.next.delay(INTERVAL);
    const tenantPictures = page.mandant?.bgImages?.length;
    const folder = tenantPictures ? App.config.resourcePathMandant : App.config.resourcePath;
    const number = 1 + Math.floor(Math.random() * (tenantPictures || PICTURES));
    const getAddress = (picture: number): string => getImageUrl(`korvalta_bg_00${picture}.jpg`, folder);
    let address = getAddress(number);
    // A picture that is still on its way would wipe the last one away and show nothing.
    if (!(await load(address))) {
      // Without a connection there is the one that was loaded ahead.
      address = getAddress(1);
      if (this.getActiveItem() || !(await load(address))) return;
    }
    if (this.isDestroyed) return;
    const picture = Component.create({ cls: 'viewPortPicture' });
    picture.el.style.backgroundImage = cssUrl(address);
    const before = this.getActiveItem();
    this.setActiveItem(picture, before && { type: 'wipe', duration: 3000, after: () => before.destroy() });
  }

  protected override onDestroy(): void {
    this.next.cancel();
    super.onDestroy();
  }
}

async function load(address: string): Promise<boolean> {
  const image = new Image();
  image.src = address;
  return image.decode().then(
    () => true,
    () => false,
  );
}
