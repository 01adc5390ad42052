import type { CropInfo } from '../../model/image.ts';

/**
 * A picture behind a square window. All lengths are measured in sides of the window, so they hold whatever its size is.
 * The picture always covers the window.
 */
export class CropArea {
  left = 0;
  top = 0;
  width: number;
  /** From here on the picture covers the window. */
  readonly minWidth: number;

  /** `ratio` is the picture's width by its height. */
  constructor(private readonly ratio: number) {
    this.minWidth = Math.max(1, ratio);
    this.width = this.minWidth;
  }

  moveBy(x: number, y: number): void {
    this.left = cover(this.left + x, this.width);
    this.top = cover(this.top + y, this.width / this.ratio);
  }

  /** What is in the middle of the window stays there. */
  setWidth(width: number): void {
    const before = this.width;
    this.width = Math.max(this.minWidth, width);
    const growth = this.width / before - 1;
    this.moveBy((this.left - 0.5) * growth, (this.top - 0.5) * growth);
  }

  getCropInfo(): CropInfo {
    return { scale: this.width, x: this.left / this.width, y: this.top / this.width };
  }
}

function cover(start: number, length: number): number {
  return Math.min(0, Math.max(1 - length, start));
}
