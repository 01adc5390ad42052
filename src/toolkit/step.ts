/** The multiple of a step that is closest to a value; halves go away from 0. */
export function roundToStep(value: number, step: number): number {
  const steps = Math.sign(value) * Math.round(Math.abs(value) / step + 1e-9);
  // 3 × 0.1 is a little more than 0.3.
  return Number((steps * step).toFixed(countDecimals(step)));
}

function countDecimals(step: number): number {
  return String(step).split('.')[1]?.length ?? 0;
}
