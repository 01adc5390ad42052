import './progress-loader.css';
import { Animation } from '../base/animator.ts';
import { Component } from '../base/component.ts';
import { App } from '../core/app.ts';

/** From here on the ring counts as full. */
const COMPLETE = 97;
const CENTRE = 100;
const LINE = 3;

/**
 * A ring that fills clockwise and says how much of the user's data has come. When it is full it fades out. It
 * never goes back.
 */
export class ProgressLoader extends Component {
  override baseCls = 'ux-progressLoader';
  override role = 'progressbar';
  /** Where it is going, a whole percentage. */
  value = 0;
  /** What it shows now. */
  visibleValue = 0;
  postfix = '%';
  /** Milliseconds that a reported step takes. */
  animationDuration = 200;
  animationFrame = 50;
  /** The first percentage above 0 shows the number. */
  autoShowValue = true;
  /** Where it goes by itself, and how long that takes. */
  autostart?: { to: number; duration: number };

  private progressItems?: { count: number; progress: number };
  private animation?: Animation;
  private number = document.createElement('span');
  private label = document.createElement('div');
  private canvas = document.createElement('canvas');
  private endListening = (): void => {};

  protected override initComponent(): void {
    super.initComponent();
    const wrapper = document.createElement('div');
    wrapper.className = 'pie-wrapper canvas';
    this.label.className = 'label';
    this.number.className = 'value';
    const unit = document.createElement('span');
    unit.className = 'smaller';
    unit.textContent = this.postfix;
    this.label.append(this.number, unit);
    this.canvas.className = 'pieCANVAS left-sideCANVAS';
    this.canvas.width = 2 * CENTRE * devicePixelRatio;
    this.canvas.height = this.canvas.width;
    this.canvas.getContext('2d')?.scale(devicePixelRatio, devicePixelRatio);
    wrapper.append(this.label, this.canvas);
    this.el.append(wrapper);
    // Whoever covers a part of the page makes a new one each time.
    if (this.floating) this.addListener('hide', () => this.destroy());
    this.endListening = this.listenTo(App, 'ProgressChanged', (percent) => this.onProgress(percent));
  }

  protected override afterRender(): void {
    super.afterRender();
    this.setValue(this.value);
    if (this.autostart) this.setValue(this.autostart.to, this.autostart.duration);
  }

  private onProgress(percent: number): void {
    const items = this.progressItems;
    if (!items) {
      this.setValue(percent, this.animationDuration);
      return;
    }
    items.progress += 1;
    const share = items.progress / items.count;
    this.setValue(this.visibleValue + (100 - this.visibleValue) * share, this.animationDuration);
  }

  /** From now on every report is a step of so many, whatever percentage it carries. */
  addItemsToProgess(count: number): void {
    this.progressItems ??= { count: 0, progress: 0 };
    this.progressItems.count += count;
  }

  getValue(): number {
    return this.value;
  }

  setValue(value: number, duration = 0): this {
    this.value = Math.trunc(value || 0);
    if (!this.rendered) return this;
    if (!duration) {
      this.draw(this.value);
      return this;
    }
    if (this.animation) {
      this.animation.retarget({ to: this.value, duration });
      return this;
    }
    this.animation = new Animation();
    this.animation.count({
      from: this.visibleValue,
      to: this.value,
      duration,
      frame: this.animationFrame,
      onFrame: (reached) => this.draw(reached),
    });
    return this;
  }

  private draw(reached: number): void {
    if (reached <= this.visibleValue) return;
    const isComplete = Math.ceil(reached) >= COMPLETE;
    const value = isComplete ? 100 : reached;
    this.visibleValue = value;
    if (this.autoShowValue) this.showValue();
    this.number.textContent = String(Math.ceil(value));
    this.el.ariaValueNow = this.number.textContent;
    this.drawArc(value);
    if (isComplete) this.complete();
  }

  private drawArc(value: number): void {
    const surface = this.canvas.getContext('2d');
    if (!surface) return;
    const top = 1.5 * Math.PI;
    surface.clearRect(0, 0, 2 * CENTRE, 2 * CENTRE);
    surface.beginPath();
    surface.arc(CENTRE, CENTRE, CENTRE - LINE, top, top + (value / 50) * Math.PI);
    surface.lineWidth = LINE;
    surface.strokeStyle = App.config.theme.colorGreenStrong;
    surface.stroke();
  }

  showValue(): void {
    this.label.style.opacity = '1';
  }

  private complete(): void {
    this.endProgress();
    this.canvas.style.opacity = '0';
    this.later(250, () => {
      this.label.style.opacity = '0';
      this.later(1000, () => this.hide());
    });
  }

  reset(): void {
    this.value = 0;
    this.visibleValue = 0;
    this.progressItems = undefined;
  }

  endProgress(): void {
    this.animation?.stop();
    this.reset();
    this.endListening();
  }

  protected override onDestroy(): void {
    this.animation?.stop();
    super.onDestroy();
  }
}
