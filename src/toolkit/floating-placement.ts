import type { Box } from '../base/dom.ts';

interface Size {
  width: number;
  height: number;
}

interface PanelSize extends Size {
  /** With as little of its text as makes sense. */
  leastHeight: number;
}

export interface PanelPlacement {
  x: number;
  y: number;
  /** Only when the panel has to be lower than it would like to be. */
  height?: number;
  side: 'above' | 'below';
  /** Where the arrow stands, from the panel's left edge. */
  anchor: number;
}

const MARGIN = 16;
const EDGE = 20;
const ARROW = 12;

/** Where a panel stands that points at a target. Its buttons can be reached, even if it has to cover the target. */
export function placeByTarget(target: Box, size: PanelSize, page: Size, gap: number): PanelPlacement {
  const middle = { x: (target.left + target.right) / 2, y: (target.top + target.bottom) / 2 };
  const isAbove = middle.y >= page.height / 2;
  const room = (isAbove ? target.top : page.height - target.bottom) - gap - EDGE;
  const height = Math.max(size.leastHeight, Math.min(size.height, room));
  let x = middle.x - size.width / 2;
  if (middle.x <= page.width / 3) x = target.left;
  else if (middle.x >= (page.width * 2) / 3) x = target.right - size.width;
  x = Math.max(MARGIN, Math.min(x, page.width - size.width - MARGIN));
  return {
    x,
    y: isAbove ? Math.max(EDGE, target.top - gap - height) : Math.min(target.bottom + gap, page.height - EDGE - height),
    height: height < size.height ? height : undefined,
    side: isAbove ? 'above' : 'below',
    anchor: Math.max(2 * ARROW, Math.min(middle.x - x, size.width - 2 * ARROW)),
  };
}
