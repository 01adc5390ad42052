import './sheet.css';
import type { Anim } from '../base/animation.ts';
import type { PanelEvents } from '../base/panel-lifecycle.ts';
import { registered } from '../base/registry.ts';
import { BaseSheet } from '../base/sheet.ts';

export interface SheetEvents extends PanelEvents {
  /** The sheet has arrived. */
  activated: [];
}

/** How much of the page a sheet takes. */
type Shape = ReturnType<Sheet['getShape']>;

/** The base of the screens that are sheets: the whole page on a phone, a window on a tablet. */
export class Sheet extends BaseSheet {
  declare readonly Events: SheetEvents;
  override stretchX = true;
  override stretchY = true;
  override fullscreen = true;
  override modal = false;
  override keepsFocus = true;
  /** Covers the body until the sheet is ready. */
  waitingMask = true;
  /** The content comes while the sheet moves in, not after it. */
  showViewRendered = false;
  tabletWidth = 500;
  tabletHeight = 500;
  componentContentInitialized = false;

  protected override initComponent(): void {
    const viewport = registered('viewport');
    const asPage = this.getShape();
    if (viewport?.tabletMode) this.takeShape(this.getWindowShape());
    super.initComponent();
    if (viewport) {
      this.listenTo(viewport, 'orientationchange', () =>
        this.setShape(viewport.tabletMode ? this.getWindowShape() : asPage),
      );
    }
    this.addCls('noTabletPadding');
    if ((this.constructor as typeof Sheet).showRendered) this.waitingMask = false;
    const readyEvent = this.showViewRendered ? 'show' : 'activated';
    this.addListener(readyEvent, () => this.buildContent(), { single: true });
    this.addListener(readyEvent, () => this.onViewReady());
  }

  /** A sheet without its content could not even be closed. */
  private buildContent(): void {
    if (this.componentContentInitialized) return;
    try {
      this.initComponentContent();
    } catch (error) {
      this.hide(false);
      throw error;
    }
  }

  private getShape() {
    const { modal, stretchX, stretchY, fullscreen, centered, width = '', height = '', layout } = this;
    return { modal, stretchX, stretchY, fullscreen, centered, width, height, layout };
  }

  private getWindowShape(): Shape {
    return {
      modal: true,
      stretchX: false,
      stretchY: false,
      fullscreen: false,
      centered: true,
      width: this.tabletWidth,
      height: this.tabletHeight,
      layout: this.layout === 'block' ? { type: 'vertical', align: 'stretch', pack: 'justify' } : this.layout,
    };
  }

  /** The window has grown or shrunk. */
  private setShape(shape: Shape): void {
    if (shape.modal === this.modal && shape.centered === this.centered) return;
    this.takeShape(shape);
    this.setLayout(shape.layout);
    this.orient();
    this.updateFloating();
  }

  private takeShape(shape: Shape): void {
    Object.assign(this, shape);
    this.setWidth(shape.width);
    this.setHeight(shape.height);
  }

  /** Runs at the start of every show. */
  initComponentHeader(): void {}

  /** Builds the content, once. A sheet adds its own and calls this last. */
  override initComponentContent(): void {
    if (this.componentContentInitialized) return;
    this.componentContentInitialized = true;
    // What isn't in the page yet comes there with `show`.
    if (this.rendered) this.doComponentLayout();
  }

  override show(anim?: Anim | string | boolean): this {
    if (!this.hidden && this.rendered) return this;
    this.initComponentHeader();
    const enter = this.getEnterAnimation(anim);
    const arrive = (): void => {
      if (!this.hidden && !this.isDestroyed) this.fireEvent('activated');
    };
    super.show(enter ? { ...enter, after: arrive } : false);
    if (!this.viewReady) this.setWaiting(true);
    if (!enter) arrive();
    return this;
  }

  override setWaiting(on: boolean): void {
    if (this.waitingMask) super.setWaiting(on);
  }

  override onViewReady(): void {
    this.viewReady = true;
    if (this.autoRemoveWaiting) this.setWaiting(false);
    this.onViewActivated();
    this.waitingMask = true;
  }

  override hide(anim?: Anim | string | boolean): this {
    this.viewReady = false;
    return super.hide(anim);
  }
}
