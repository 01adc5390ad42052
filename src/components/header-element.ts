import './header-element.css';
import { Component, type ComponentEvents } from '../base/component.ts';
import { type MarkupValue, markup, setContent } from '../base/markup.ts';
import { dispatch } from '../base/registry.ts';
import { textMarkup } from '../core/texts.ts';

export interface HeaderElementEvents extends ComponentEvents {
  /** What had to be asked for stands there now. */
  onload: [];
}

/** What the service tells of a thing: each line has the key of its title and a text. */
interface InfoLine {
  title: string;
  info: string;
}

/** Tells what a screen is about: a round picture with three lines, the middle one large. */
export class HeaderElement extends Component {
  declare readonly Events: HeaderElementEvents;
  override baseCls = 'ux-headerelement';
  /** Its address. */
  picture = '';
  /** Pixels */
  pictureSize?: number;
  preTitle: MarkupValue = '';
  title: MarkupValue = '';
  info: MarkupValue = '';
  /** The picture stands beside the lines or above them. */
  orient: 'horizontal' | 'vertical' = 'horizontal';
  /** Asks the service for the info. Without an answer the header goes. */
  infoFromUrl?: { url: string; params?: Record<string, unknown> };

  protected override initComponent(): void {
    super.initComponent();
    this.el.classList.toggle('vertical', this.orient === 'vertical');
    setContent(
      this.el,
      markup`${this.picture && markup`<img src="${this.picture}" alt="">`}<div><div class="preTitle">${this.preTitle}</div><div class="title">${this.title}</div><div class="headerElementInfo">${this.info}</div></div>`,
    );
    if (this.pictureSize) this.el.style.setProperty('--header-picture', `${this.pictureSize}px`);
    if (this.infoFromUrl) this.loadInfo(this.infoFromUrl);
  }

  private loadInfo({ url, params }: NonNullable<HeaderElement['infoFromUrl']>): void {
    const callbackFunction = (answer: { success: boolean; data?: unknown }): void => {
      if (this.isDestroyed) return;
      if (answer.success) this.showInfo((answer.data ?? []) as InfoLine[]);
      else this.hide();
    };
    dispatch({ controller: 'controllerApp', action: 'send', url, params, callbackFunction });
  }

  private showInfo(lines: InfoLine[]): void {
    const rows = lines.map(
      ({ title, info }) => markup`<tr><th scope="row">${textMarkup(title)}</th><td>${info}</td></tr>`,
    );
    const info = this.el.querySelector('.headerElementInfo') as HTMLElement;
    setContent(info, markup`<table>${rows}</table>`);
    this.fireEvent('onload');
  }
}
