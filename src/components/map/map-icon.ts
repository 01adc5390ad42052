import './map-icon.css';
import { ItemIcon } from '../item-icon.ts';
import { StillMap } from './still-map.ts';

let iconCount = 0;

/** A still map in place of a picture: a tap leads on to the map itself. */
export class MapIcon extends ItemIcon {
  override cls = 'itemLocationMap';
  override border = true;
  override textOver = false;
  override pressedDelay = 250;
  readonly map = StillMap.create();

  protected override initComponent(): void {
    super.initComponent();
    this.el.querySelector('.iconFrame')?.prepend(this.map.el);
    // What stands on the map belongs to the name.
    this.el.id = `mapIcon${++iconCount}`;
    this.map.el.id = `${this.el.id}Map`;
    this.el.setAttribute('aria-labelledby', `${this.el.id} ${this.map.el.id}`);
  }

  protected override onDestroy(): void {
    this.map.destroy();
    super.onDestroy();
  }
}
