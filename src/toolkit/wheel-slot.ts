import { Slot } from './picker-slot.ts';
import { WheelScroller } from './wheel-scroller.ts';

/** A wheel without ends, such as that of the hours: after the last entry comes the first. */
export class Pickerslot extends Slot {
  override baseCls = 'ux-picker-slot x-picker-slot';
  override slotHeight = 30;
  override scales = [1, 0.75, 0.6];
  /** The drum's entries are numbered upwards, against the order that they are given and read in. */
  protected override readonly below = -1;

  protected override createScroller(drum: HTMLElement): WheelScroller {
    return new WheelScroller(drum);
  }

  protected override order<T>(entries: T[]): T[] {
    return entries.reverse();
  }

  /** The shorter way round. */
  protected override getWayTo(index: number): number {
    const { length } = this.entries;
    const way = super.getWayTo(index) % length;
    return way - Math.round(way / length) * length;
  }

  protected override toIndex(index: number): number {
    const { length } = this.entries;
    return ((index % length) + length) % length;
  }
}
