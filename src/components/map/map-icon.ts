import './map-icon.css';
import { ItemIcon } from '../item-icon.ts';
import { StillMap } from './still-map.ts';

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
  }

  protected override onDestroy(): void {
    this.map.destroy();
    super.onDestroy();
  }
}
