import { animate } from '../base/animation.ts';
import { Component } from '../base/component.ts';
import { pageBox } from '../base/dom.ts';
import type { PanelLifecycle } from '../base/panel-lifecycle.ts';

/** What the strip moves. */
export interface DragBackHost {
  /** The detail screen follows the finger. */
  readonly detail: HTMLElement;
  /** The screen below comes back from half a width away. */
  readonly below: HTMLElement | undefined;
  readonly maxDistance: number;
  close(from: number): void;
}

const CLOSING_POSITION = 100;
const SNAP_DURATION = 150;

/** A strip at the left edge of a detail screen: drawn to the right, it takes the screen away. */
export class DragBack extends Component {
  override id = 'menuTrigger';
  override hidden = true;
  host!: DragBackHost;
  private start?: number;

  protected override initComponent(): void {
    super.initComponent();
    this.el.setAttribute('aria-hidden', 'true');
    this.listen(this.el, 'pointerdown', (event) => {
      if (!event.isPrimary) return;
      this.el.setPointerCapture(event.pointerId);
      this.start = event.pageX;
    });
    this.listen(this.el, 'pointermove', (event) => this.move(event.pageX));
    this.listen(this.el, 'pointerup', (event) => this.release(event.pageX));
    this.listen(this.el, 'pointercancel', () => this.release(0));
  }

  /** Over the left edge of a screen's body, below its title. */
  placeOver(screen: PanelLifecycle): void {
    const body = pageBox(screen.getBody());
    this.el.style.top = `${body.top}px`;
    this.el.style.height = `${body.height}px`;
  }

  private move(pageX: number): void {
    if (this.start === undefined) return;
    const { detail, below, maxDistance } = this.host;
    const distance = pageX - this.start;
    if (distance > maxDistance) {
      this.release(pageX);
      return;
    }
    const offset = Math.max(0, distance);
    detail.style.transform = `translate3d(${offset}px, 0, 0)`;
    detail.style.boxShadow = `0 0 8px 3px rgb(0 0 0 / ${0.5 - 0.4 * (offset / maxDistance)})`;
    if (below) below.style.transform = `translate3d(${(offset - detail.offsetWidth) / 2}px, 0, 0)`;
  }

  private release(pageX: number): void {
    if (this.start === undefined) return;
    const { detail, below, maxDistance } = this.host;
    const offset = Math.min(Math.max(0, pageX - this.start), maxDistance);
    this.start = undefined;
    detail.style.boxShadow = '';
    if (pageX > CLOSING_POSITION) {
      this.host.close(offset);
      return;
    }
    const width = detail.offsetWidth;
    animate(detail, { type: 'shift', shift: [offset, 0], duration: SNAP_DURATION });
    if (below) animate(below, { type: 'shift', shift: [(offset - width) / 2, -width / 2], duration: SNAP_DURATION });
  }
}
