import { Component } from './component.ts';

/** Takes the room that is left in a row, or a given width. */
export class Spacer extends Component {
  override baseCls = 'x-spacer';

  protected override initComponent(): void {
    super.initComponent();
    if (this.width === undefined && this.flex === undefined) this.el.style.flex = '1 1 0';
  }
}
